import { createElement } from 'react';
import { LoadingScreen } from '../app/loading';
import { onDemand } from '../app/on-demand';

/** What leads a new user in. All of it is loaded only when it is needed. */
export const PermissionsSetup = onDemand(
  async () => (await import('./permissions/permissions-setup')).PermissionsSetup,
);
export const SetupWizard = onDemand(
  async () => (await import('./wizard/setup-wizard')).SetupWizard,
  createElement(LoadingScreen),
);
export const GeoPanel = onDemand(async () => (await import('./access/gated-panel')).GeoPanel);
export const DemoTour = onDemand(async () => (await import('./tour/demo-tour')).DemoTour);
export { useDemoTour } from './tour/use-demo-tour';
