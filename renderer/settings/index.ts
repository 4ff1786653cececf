export { LinkedInDialog } from './connections/linkedin-dialog';
export { googleAccountsKey, useGoogleConsent } from './connections/use-google-consent';
export { SettingsPanel } from './settings-panel';
