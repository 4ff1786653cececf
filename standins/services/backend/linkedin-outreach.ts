import { randomUUID } from 'node:crypto';
import { fields, text } from '../http';
import { needLinkedIn } from './linkedin';
import { type BackendCall, type BackendRoute, Refusal } from './route';

/** Invitations and messages that the agent sends. Here they are noted in the log and reach nobody. */
export const linkedInOutreachRoutes: BackendRoute[] = [
  {
    method: 'POST',
    pattern: '/linkedin/outreach/invitations',
    handler: (call) => ({ invitation_id: randomUUID(), ...take(call, 'invitation') }),
  },
  {
    method: 'POST',
    pattern: '/linkedin/outreach/messages',
    handler: (call) => ({ message_id: randomUUID(), ...take(call, 'message') }),
  },
];

function take(call: BackendCall, what: string) {
  const url = text(fields(call.body).url);
  if (!url) throw new Refusal(422, 'url is required');
  needLinkedIn(call);
  call.log(`LinkedIn ${what} to ${url}`);
  return { url, sent_at: new Date().toISOString() };
}
