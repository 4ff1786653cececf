/*
 * Builds the requests for calendar connections and their events, and passes each to `call`.
 */
import { call, segment, type Values } from './call';

export const getAllCalendarConnections = () => call('GET', '/google/calendar/connections');

export const disconnectCalendar = (id: string) =>
  call('DELETE', `/google/calendar/disconnect/${segment(id)}`);

/**
 * Here the id is a query value, not a path segment, so encoding is enough and dots do no harm.
 */
export const setPrimaryCalendar = (id: string) =>
  call('POST', `/google/calendar/set-primary?connection_id=${encodeURIComponent(id)}`);

export const syncCalendar = () => call('POST', '/google/calendar/sync');

/**
 * All three values are sent even when they are the defaults.
 */
export const getCalendarEvents = (daysAhead = 7, daysBehind = 0, limit = 500) =>
  call(
    'GET',
    `/google/calendar/events?days_ahead=${daysAhead}&days_behind=${daysBehind}&limit=${limit}`,
  );

export const createCalendarEvent = (event: Values) =>
  call('POST', '/google/calendar/events', event);
