export { registerAnalyticsChannels } from './channels';
export { captureErrors, runUnheard } from './error-hooks';
export { endAnalytics, getAnalyticsLogger, startAnalytics } from './reporting';
