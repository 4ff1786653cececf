/*
 * Tells which features a user has and records requests for more. Both handlers leave the state to
 * the features module, which keeps it per user.
 */
import { readFeatures, requestFeature } from '../features';
import { fields, text } from '../http';
import { type BackendRoute, Refusal } from './route';

export const featureAccessRoutes: BackendRoute[] = [
  {
    method: 'GET',
    pattern: '/feature-access/status',
    handler: ({ store, userId, query }) => {
      const features = readFeatures(store, userId);
      // Without the parameter, the answer covers the features known for this user.
      const asked = query.get('features')?.split(',') ?? Object.keys(features);
      const closed = { enabled: false, requested: false };
      // Unknown names are answered as closed, not left out, so each requested name has an entry.
      return Object.fromEntries(asked.map((name) => [name, features[name] ?? closed]));
    },
  },
  {
    method: 'POST',
    pattern: '/feature-access/request',
    handler: ({ store, userId, body }) => {
      const feature = text(fields(body).feature);
      if (!/^[a-z][a-z0-9_]*$/.test(feature)) throw new Refusal(422, 'feature is required');
      return { feature, ...requestFeature(store, userId, feature) };
    },
  },
];
