/*
 * Keeps feature flags for each user in one stored document, filling in the open features when a
 * user is first read.
 */
import type { Store } from './store';

interface FeatureFlags {
  enabled: boolean;
  requested: boolean;
}

/** What every account may use from its first day. Everything else has a waiting list. */
const OPEN_FEATURES = ['desktop_app', 'desktop_skills', 'desktop_meetings'];

export function readFeatures(store: Store, userId: string): Record<string, FeatureFlags> {
  const all = store.document<Record<string, Record<string, FeatureFlags>>>('features', () => ({}));
  all[userId] ??= Object.fromEntries(
    OPEN_FEATURES.map((feature) => [feature, { enabled: true, requested: true }]),
  );
  return all[userId];
}

export function requestFeature(store: Store, userId: string, feature: string): FeatureFlags {
  const features = readFeatures(store, userId);
  // Asking never switches a feature on: an unknown one becomes enabled false, requested true,
  // while an open one stays enabled.
  const flags = { enabled: features[feature]?.enabled ?? false, requested: true };
  features[feature] = flags;
  store.changed('features');
  return flags;
}
