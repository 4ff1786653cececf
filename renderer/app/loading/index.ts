export { LoadingScreen } from './loading-screen';
export { RingSpinner } from './ring-spinner';
