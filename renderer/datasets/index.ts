export { DatasetsTab } from './datasets-tab';
export { LeadGenHome } from './home/lead-gen-home';
