export { SignedInApp } from './signed-in-app';
