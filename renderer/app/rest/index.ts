/** The backend's REST API: one function for each operation. */
export * from './accounts';
export * from './calendar';
export { call } from './call';
export * from './campaigns';
export { countryFromLocale } from './country';
export * from './datasets';
export * from './email-templates';
export * from './feature-access';
export * from './gmail';
export * from './linkedin';
export * from './meetings';
export * from './user-network';
