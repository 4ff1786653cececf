/*
 * Serves the user's profile from the store, alone or together with the ideal customer profiles,
 * and writes changes to it.
 */
import { fields } from '../http';
import { PROFILE_COLUMNS, readIcpProfiles, readProfile, writeProfile } from '../profiles';
import { type BackendRoute, Refusal } from './route';

export const userRoutes: BackendRoute[] = [
  {
    method: 'GET',
    pattern: '/users/profile/complete',
    // A missing profile is null here, whereas the plain profile route answers 404.
    handler: ({ store, userId }) => ({
      profile: readProfile(store, userId) ?? null,
      icp_profiles: readIcpProfiles(store, userId),
    }),
  },
  {
    method: 'GET',
    pattern: '/users/profile',
    handler: ({ store, userId }) => {
      const profile = readProfile(store, userId);
      if (!profile) throw new Refusal(404, 'Profile not found');
      return profile;
    },
  },
  {
    method: 'PUT',
    pattern: '/users/profile',
    handler: ({ store, userId, body }) => {
      const columns = fields(body);
      // Checked before writing, so one unknown field refuses the whole request and nothing is
      // stored.
      const unknown = Object.keys(columns).find((column) => !PROFILE_COLUMNS.includes(column));
      if (unknown) throw new Refusal(422, `Unknown field: ${unknown}`);
      return writeProfile(store, userId, columns);
    },
  },
];
