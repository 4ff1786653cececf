import { DEMO_USER, demoIcpProfiles, demoProfile } from './demo';
import type { Store } from './store';

/** A row of `user_profiles`: the table and the backend's /users/profile routes serve the same one. */
export interface UserProfile {
  user_id: string;
  display_name: string | null;
  company_website: string | null;
  role: string | null;
  primary_goal: string | null;
  referral_source: string | null;
  onboarding_completed: boolean;
  terms_accepted_at: string | null;
  demo_tour_completed_at: string | null;
  permissions_setup_completed_at: string | null;
  onboarding_data: Record<string, unknown> | null;
}

export interface IcpProfile {
  name: string;
  target_customers: string;
  titles: string;
  customer_type: string;
  selling_motion: string;
  company_sizes: string[];
  target_verticals: string[];
  target_region: string[];
  locations: string[];
  funding_stages: string[];
  solution_products: string[];
}

export const PROFILE_COLUMNS = Object.keys(emptyProfile(''));

export function readProfile(store: Store, userId: string): UserProfile | undefined {
  return profiles(store)[userId];
}

/** Makes the row or changes the given columns of it. */
export function writeProfile(
  store: Store,
  userId: string,
  columns: Record<string, unknown>,
): UserProfile {
  const all = profiles(store);
  const row = { ...(all[userId] ?? emptyProfile(userId)), ...columns, user_id: userId };
  all[userId] = row;
  store.changed('user-profiles');
  return row;
}

export function readIcpProfiles(store: Store, userId: string): IcpProfile[] {
  const all = store.document<Record<string, IcpProfile[]>>('icp-profiles', () => ({
    [DEMO_USER.id]: demoIcpProfiles(),
  }));
  return all[userId] ?? [];
}

function profiles(store: Store) {
  return store.document<Record<string, UserProfile>>('user-profiles', () => ({
    [DEMO_USER.id]: demoProfile(),
  }));
}

function emptyProfile(userId: string): UserProfile {
  return {
    user_id: userId,
    display_name: null,
    company_website: null,
    role: null,
    primary_goal: null,
    referral_source: null,
    onboarding_completed: false,
    terms_accepted_at: null,
    demo_tour_completed_at: null,
    permissions_setup_completed_at: null,
    onboarding_data: null,
  };
}
