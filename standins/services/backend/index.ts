/*
 * Finds the route for a backend call and wraps what its handler gives. The routes are tried in the
 * order of the list, by method first and then by pattern, and the parameters cut from the path go
 * to the handler. Its result becomes a 200 with `success: true`, and a thrown Refusal becomes a
 * reply with its own status and message. Any other error passes on to the caller.
 */
import { keepSending } from '../campaigns/mail';
import type { Incoming, Reply } from '../http';
import type { Store } from '../store';
import { accountRoutes } from './accounts';
import { calendarRoutes } from './calendar-events';
import { campaignRecipientRoutes } from './campaign-recipients';
import { campaignRoutes } from './campaigns';
import { chatRoutes } from './chat';
import { chatMessageRoutes } from './chat-message';
import { emailTemplateRoutes } from './email-templates';
import { emailRoutes } from './emails';
import { featureAccessRoutes } from './feature-access';
import { googleRoutes } from './google';
import { healthRoutes } from './health';
import { leadRoutes } from './leads';
import { linkedInRoutes } from './linkedin';
import { linkedInOutreachRoutes } from './linkedin-outreach';
import { meetingRoutes } from './meetings';
import { modelRoutes } from './model-route';
import { type BackendRoute, Refusal } from './route';
import { userNetworkRoutes } from './user-network';
import { userRoutes } from './users';

/** One family of routes is one file. The first route that fits answers. */
const ROUTES: BackendRoute[] = [
  ...healthRoutes,
  ...userRoutes,
  ...emailRoutes,
  ...featureAccessRoutes,
  ...chatRoutes,
  ...chatMessageRoutes,
  ...modelRoutes,
  ...accountRoutes,
  ...leadRoutes,
  ...userNetworkRoutes,
  ...linkedInOutreachRoutes,
  ...campaignRoutes,
  ...campaignRecipientRoutes,
  ...emailTemplateRoutes,
  ...googleRoutes,
  ...calendarRoutes,
  ...meetingRoutes,
  ...linkedInRoutes,
];

interface Context {
  /** Missing when the token was refused. */
  userId: string | undefined;
  store: Store;
  log: (line: string) => void;
  trace: (line: string) => void;
  leadFillMs: number;
  mailPaceMs: number;
}

/** Nothing when the handler has answered by itself. */
export async function answerBackend(
  incoming: Incoming,
  { userId, ...context }: Context,
): Promise<Reply | undefined> {
  // The prefix is cut by length and not checked, so callers must hand over only paths under it:
  // "/api/v1/health" becomes "/health".
  const path = incoming.path.slice('/api/v1'.length);
  for (const route of ROUTES) {
    // A pattern without parameters gives an empty object, which still counts as a match; only
    // false and undefined move on to the next route.
    const params = route.method === incoming.method && match(route.pattern, path);
    if (!params) continue;
    // The token matters only once a route has matched, so an unknown path gets 404 with or without
    // one. Public handlers then run with an empty userId.
    if (!userId && !route.public) return refuseBackend(401, 'Invalid or expired token');
    if (userId) keepSending(context.store, userId, context.mailPaceMs);
    try {
      const data = await route.handler({ ...incoming, ...context, params, userId: userId ?? '' });
      // A handler that has already begun the response must not get a second one. Otherwise,
      // undefined data becomes null, since JSON would drop the field.
      return incoming.response.headersSent
        ? undefined
        : { status: 200, body: { success: true, data: data ?? null } };
    } catch (error) {
      if (error instanceof Refusal) return refuseBackend(error.status, error.message);
      throw error;
    }
  }
  return refuseBackend(404, `No such route: ${incoming.method} ${path}`);
}

export function refuseBackend(status: number, error: string): Reply {
  return { status, body: { success: false, error } };
}

function match(pattern: string, path: string): Record<string, string> | undefined {
  const wanted = pattern.split('/');
  // One slash at the end is forgiven: "/health/" splits like "/health".
  const given = path.replace(/\/$/, '').split('/');
  if (wanted.length !== given.length) return undefined;
  const params: Record<string, string> = {};
  for (const [index, part] of wanted.entries()) {
    const value = given[index]!;
    if (!part.startsWith(':')) {
      if (part !== value) return undefined;
    } else {
      // An empty segment can't fill a parameter, so "/lead-tables-v2//columns" doesn't fit
      // "/lead-tables-v2/:table/columns".
      if (!value) return undefined;
      try {
        params[part.slice(1)] = decodeURIComponent(value);
      } catch {
        // decodeURIComponent throws on a broken escape such as "%zz". That counts as no match
        // here, so it doesn't surface as an error.
        return undefined;
      }
    }
  }
  return params;
}
