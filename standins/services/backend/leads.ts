import type { BackendRoute } from './route';

export const leadRoutes: BackendRoute[] = [];
