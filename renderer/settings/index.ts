export { SettingsPanel } from './settings-panel';
