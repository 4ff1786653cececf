export { registerAnalyticsChannels } from './channels';
export { runUnheard } from './error-hooks';
export { endAnalytics, getAnalyticsLogger, startAnalytics } from './reporting';
