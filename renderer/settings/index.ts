export { LinkedInDialog } from './connections/linkedin-dialog';
export { useConnectedServices } from './connections/use-connected-services';
export { googleAccountsKey, useGoogleConsent } from './connections/use-google-consent';
export { SettingsPanel } from './settings-panel';
