/*
 * Gathers a daily overview in one go: people with recent contact, people not heard from for long,
 * and a few lead tables.
 */
import { backend, main } from '../_shared/cli.mjs';

const DAY_MS = 24 * 60 * 60 * 1000;
const NEWS_DAYS = 3;
const QUIET_DAYS = 14;

await main({
  async today() {
    const [accounts, datasets] = await Promise.all([
      backend('GET', '/accounts/entities?type=person&limit=100').then(({ entities = [] }) =>
        entities.filter((account) => account.last_activity_at).map(brief),
      ),
      backend('GET', '/lead-tables-v2/datasets?limit=3'),
    ]);
    return {
      result: {
        date: new Date().toDateString(),
        news: accounts.filter(({ days }) => days <= NEWS_DAYS).slice(0, 8),
        waiting: accounts.filter(({ days }) => days >= QUIET_DAYS).slice(0, 5),
        ...datasets,
      },
    };
  },
});

/**
 * Needs last_activity_at, so accounts without it are filtered out beforehand. Days are full ones:
 * 47 hours count as 1.
 */
function brief({ display_name, attributes, last_activity_at }) {
  return {
    name: display_name,
    company: attributes?.company,
    last_contact: last_activity_at.slice(0, 10),
    days: Math.floor((Date.now() - Date.parse(last_activity_at)) / DAY_MS),
  };
}
