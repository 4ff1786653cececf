import { DEMO_USER } from '../demo';
import type { BackendRoute } from './route';

const DEMO_CAMPAIGNS = [
  { id: 'c1d5a1f2-3f0e-4b63-9c6e-0a4f5f1e7b01', name: 'Spring territory plans', status: 'active' },
  { id: 'c1d5a1f2-3f0e-4b63-9c6e-0a4f5f1e7b02', name: 'RevOps round table', status: 'draft' },
  {
    id: 'c1d5a1f2-3f0e-4b63-9c6e-0a4f5f1e7b03',
    name: 'Quota guide follow-up',
    status: 'completed',
  },
];

export const campaignRoutes: BackendRoute[] = [
  {
    method: 'GET',
    pattern: '/campaigns',
    handler: ({ userId }) => ({ campaigns: userId === DEMO_USER.id ? DEMO_CAMPAIGNS : [] }),
  },
];
