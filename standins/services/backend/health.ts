/*
 * Answers GET /health with a fixed status, needing no user.
 */
import type { BackendRoute } from './route';

export const healthRoutes: BackendRoute[] = [
  { method: 'GET', pattern: '/health', public: true, handler: () => ({ status: 'healthy' }) },
];
