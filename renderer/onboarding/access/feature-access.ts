import { isObject, parseJson } from '../../../bridge/shared/json';
import { within } from '../../../bridge/shared/within';
import { recall, remember } from '../../app/local-notes';
import { getFeatureAccess, requestFeatureAccess, type WaitlistRequest } from '../../app/rest';

export interface Access {
  /** The account may use the module. */
  enabled: boolean;
  /** It has asked for it. */
  requested: boolean;
}

/** The modules that are opened account by account, as the backend calls them. */
const FEATURE_MAP = {
  skills: 'desktop_skills',
  geo: 'desktop_geo',
  meetings: 'desktop_meetings',
};

export type GatedFeature = keyof typeof FEATURE_MAP;
export type FeatureAccessStatus = Record<GatedFeature | 'accounts' | 'campaigns', Access>;

const CACHE = 'tindral_feature_access';
const GATED_FEATURE_KEYS = Object.keys(FEATURE_MAP) as GatedFeature[];

/** After that the gate opens with what is known. */
const PATIENCE_MS = 8_000;

/** What this machine knew last; nothing of an account's is asked about what is open to all. */
export function loadCachedStatus(): FeatureAccessStatus {
  const closed = { enabled: false, requested: false };
  const open = { enabled: true, requested: true };
  const status: FeatureAccessStatus = {
    skills: closed,
    geo: closed,
    meetings: closed,
    accounts: open,
    campaigns: open,
  };
  return merge(status, parseJson(recall(CACHE)), (key) => key);
}

export function saveCachedStatus(status: FeatureAccessStatus): void {
  remember(CACHE, JSON.stringify(status));
}

/** What the backend says, over what was known; never fails. */
export async function loadStatus(): Promise<FeatureAccessStatus> {
  const features = GATED_FEATURE_KEYS.map((key) => FEATURE_MAP[key]);
  const answer = await within(getFeatureAccess(features), PATIENCE_MS).catch(() => null);
  const status = merge(loadCachedStatus(), answer, (key) => FEATURE_MAP[key]);
  if (answer) saveCachedStatus(status);
  return status;
}

export async function requestAccess(
  feature: GatedFeature,
  answers: Omit<WaitlistRequest, 'feature'>,
): Promise<FeatureAccessStatus> {
  await requestFeatureAccess({ feature: FEATURE_MAP[feature], ...answers });
  const status = loadCachedStatus();
  const next = { ...status, [feature]: { ...status[feature], requested: true } };
  saveCachedStatus(next);
  return next;
}

function merge(
  status: FeatureAccessStatus,
  rows: unknown,
  nameOf: (key: GatedFeature) => string,
): FeatureAccessStatus {
  const found = GATED_FEATURE_KEYS.flatMap((key) => {
    const row = (rows as Record<string, Partial<Access>> | null | undefined)?.[nameOf(key)];
    return isObject(row) ? [[key, { enabled: !!row.enabled, requested: !!row.requested }]] : [];
  });
  return { ...status, ...Object.fromEntries(found) };
}
