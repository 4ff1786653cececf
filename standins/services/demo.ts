/*
 * Holds the fixed identity of the demo account and builds the profile data that goes with it. The
 * profile takes its id and name from DEMO_USER, so both stay in step with the account. Each call
 * builds new objects, so changing one result leaves the next untouched.
 */
import type { IcpProfile, UserProfile } from './profiles';

/** The account that every fresh installation starts with: somebody who has finished set-up. */
export const DEMO_USER = {
  id: '6f1c1f0a-6d0e-4c55-9a53-2f6f2f1b7a10',
  email: 'demo@tindral.local',
  password: 'tindral-demo',
  firstName: 'Maya',
  lastName: 'Lindqvist',
};

/** The meeting that the demo accounts speak of. */
export const DEMO_MEETING_ID = '0b9f6a52-7c1e-4d0a-8f53-5a1f2b7c9e10';

/**
 * Follow-up answers are filled in just for the one chosen goal, and the other groups hold null.
 * The goal is spelled find-people as a value but find_people as a key, so a search for one
 * spelling misses the other.
 */
export function demoProfile(): UserProfile {
  // Read once, so that the three completion times are identical.
  const now = new Date().toISOString();
  return {
    user_id: DEMO_USER.id,
    display_name: `${DEMO_USER.firstName} ${DEMO_USER.lastName}`,
    company_website: 'https://fernhollow.example',
    role: 'Head of Sales',
    primary_goal: 'find-people',
    referral_source: 'colleague',
    onboarding_completed: true,
    terms_accepted_at: now,
    demo_tour_completed_at: now,
    permissions_setup_completed_at: now,
    onboarding_data: {
      preferences: { autonomy_level: 'balanced' },
      linkedin_url: null,
      goals: ['find-people'],
      goal_followups: {
        find_people: { type: ['customers'], goal: 'Meet ten revenue leaders a month' },
        outreach: { channels: null, goal: null },
        research: { topics: null, goal: null },
        organize: { needs: null, goal: null },
      },
      selected_skills: [],
      icp: {
        use_case: 'Sell planning software to growing sales teams',
        titles: 'VP Sales, Head of RevOps',
        target_verticals: ['B2B SaaS', 'Logistics'],
        company_sizes: ['51-200', '201-500'],
        signals: ['Hiring sales people', 'New funding round'],
        free_text: null,
      },
      company: {
        description: 'Fernhollow makes territory and quota planning simple for sales teams.',
        value_proposition: 'A fair plan in an afternoon instead of a quarter.',
      },
    },
  };
}

/**
 * Company sizes and verticals repeat those of the icp part in demoProfile. They are written out
 * twice, so a change here needs the same change there to keep the account consistent.
 */
export function demoIcpProfiles(): IcpProfile[] {
  return [
    {
      name: 'Growing SaaS sales teams',
      target_customers: 'B2B SaaS companies that are building their first sales operations team',
      titles: 'VP Sales, Head of RevOps, Chief Revenue Officer',
      customer_type: 'B2B',
      selling_motion: 'Outbound, founder-led until last year',
      company_sizes: ['51-200', '201-500'],
      target_verticals: ['B2B SaaS', 'Logistics'],
      target_region: ['Europe', 'North America'],
      locations: ['Stockholm', 'Berlin', 'New York'],
      funding_stages: ['Series A', 'Series B'],
      solution_products: ['Territory planning', 'Quota planning'],
    },
  ];
}
