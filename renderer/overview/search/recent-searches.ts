import { parseJson } from '../../../bridge/shared/json';
import { recall, remember } from '../../app/local-notes';

const MAX_RECENT = 5;
const SHORTEST = 2;

/** Whoever else uses this computer sees searches of their own. */
const keyOf = (userId: string) => `tindral-recent-searches-${userId}`;

/** What a user searched for lately, newest first. */
export function getRecentSearches(userId: string): string[] {
  const stored = parseJson(recall(keyOf(userId)));
  const texts = Array.isArray(stored) ? stored.filter((text) => typeof text === 'string') : [];
  return texts.slice(0, MAX_RECENT);
}

export function saveRecentSearch(userId: string, query: string): void {
  const text = query.trim();
  if (text.length < SHORTEST) return;
  const others = getRecentSearches(userId).filter((other) => other !== text);
  remember(keyOf(userId), JSON.stringify([text, ...others].slice(0, MAX_RECENT)));
}
