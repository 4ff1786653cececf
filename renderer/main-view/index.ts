export { SignedInApp, type SignedInAppProps } from './signed-in-app';
