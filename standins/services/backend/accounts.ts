import type { BackendRoute } from './route';

export const accountRoutes: BackendRoute[] = [];
