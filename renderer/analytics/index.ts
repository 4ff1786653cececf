export { useDesktopAnalytics } from './capture';
