/*
 * Builds the requests for accounts, their timelines and their identifiers, and hands them to
 * `call`, which yields the payload unparsed or fails. Ids go through `segment` and filters through
 * `query`, so callers pass plain values.
 */
import { call, query, segment, type Values } from './call';

interface EntityFilter {
  type?: string;
  q?: string;
  page?: number;
  limit: number;
}

interface TimelineFilter {
  source_type?: string;
  cursor?: string;
  limit: number;
}

/**
 * Page 0 is turned into undefined because `query` keeps zeros: with page 0 and limit 20 only
 * `limit=20` is sent.
 */
export const getEntities = ({ type, q, page, limit }: EntityFilter) =>
  call('GET', `/accounts/entities${query({ type, q, page: page || undefined, limit })}`);

export const getEntityCounts = () => call('GET', '/accounts/entities/counts');

export const getEntity = (entityId: string) => call('GET', entity(entityId));

/**
 * The entity's id goes into the path, the filter into the query; only `limit` is required.
 */
export const getEntityTimeline = (
  entityId: string,
  { source_type, cursor, limit }: TimelineFilter,
) => call('GET', `${entity(entityId)}/timeline${query({ source_type, cursor, limit })}`);

export const searchEntities = (q: string, type?: string) =>
  // An empty search text is sent too: it asks for everything.
  call('GET', `/accounts/search?${new URLSearchParams({ q, ...(type && { type }) })}`);

export const resolveEntity = (data: Values) => call('POST', '/accounts/resolve', data);

export const createEntity = (data: Values) => call('POST', '/accounts/entities', data);

export const updateEntity = (entityId: string, data: Values) =>
  call('PATCH', entity(entityId), data);

export const ingestEvents = (events: Values[]) =>
  call('POST', '/accounts/events/batch', { events });

export const addIdentifier = (entityId: string, data: Values) =>
  call('POST', `${entity(entityId)}/identifiers`, data);

/**
 * Both ids are encoded separately, so a slash in either can't add a segment to the path.
 */
export const removeIdentifier = (entityId: string, identifierId: string) =>
  call('DELETE', `${entity(entityId)}/identifiers/${segment(identifierId)}`);

const entity = (id: string) => `/accounts/entities/${segment(id)}`;
