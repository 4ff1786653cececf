export { PermissionsSetup } from './permissions-setup';
