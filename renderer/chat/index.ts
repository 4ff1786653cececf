export { initializeStorage } from './core';
export { SignedInApp, type SignedInAppProps } from './signed-in-app';
