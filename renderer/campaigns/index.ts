export { CampaignsPanel } from './campaigns-panel';
