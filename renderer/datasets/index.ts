export { DatasetsPanel } from './datasets-panel';
export { DatasetsTab } from './datasets-tab';
