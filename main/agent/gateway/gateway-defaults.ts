import { PROVIDER } from './auth-profiles';

const both = { reasoning: false, input: ['text', 'image'], contextWindow: 200_000 };

/** The models that the gateway may call, and what they cost for a million tokens. */
export const models = [
  {
    id: 'claude-opus-4-6',
    name: 'Claude Opus 4.6',
    ...both,
    cost: { input: 15, output: 75, cacheRead: 1.5, cacheWrite: 18.75 },
    maxTokens: 32_000,
  },
  {
    id: 'claude-sonnet-4-6',
    name: 'Claude Sonnet 4.6',
    ...both,
    cost: { input: 3, output: 15, cacheRead: 0.3, cacheWrite: 3.75 },
    maxTokens: 64_000,
  },
];

const [primary, fallback] = models.map(({ id }) => `${PROVIDER}/${id}`) as [string, string];
const longCache = { params: { cacheControlTtl: '1h' } };

export const agentDefaults = {
  model: { primary, fallbacks: [fallback] },
  models: { [primary]: longCache, [fallback]: longCache },
  maxConcurrent: 4,
  timeoutSeconds: 600,
};

/** The built-in skills' programs: the variable that names each, and its place among the skills. */
export const skillScripts = {
  TINDRAL_LEADS_CLI: 'tindral-leads/leads-query.mjs',
  TINDRAL_CAMPAIGNS_CLI: 'tindral-campaigns/campaigns-query.mjs',
  TINDRAL_ENRICH_CLI: 'tindral-enrich/enrich-query.mjs',
  TINDRAL_LINKEDIN_CLI: 'tindral-linkedin-outreach/linkedin-query.mjs',
  TINDRAL_MONITORS_CLI: 'tindral-monitors/monitors-query.mjs',
  TINDRAL_MEETINGS_CLI: 'tindral-meetings/meetings-query.mjs',
  TINDRAL_ACCOUNTS_CLI: 'tindral-accounts/accounts-query.mjs',
  TINDRAL_CALENDAR_CLI: 'tindral-meetings/calendar-query.mjs',
};
