/*
 * Plays the consent step of connecting a Google account. consentAddress files the request under a
 * random state, and answerConsent finds it again by that state, shows the form, then connects the
 * account or cancels and redirects to the callback page. Pending requests live in memory and end
 * with the process, while connected accounts go to the store.
 */
import { randomBytes } from 'node:crypto';
import { accountPage } from './account-page';
import { connectGoogle, type GoogleService } from './google-accounts';
import { fields, type Incoming, type Reply, text } from './http';
import { pageReply, shell } from './page';
import type { Store } from './store';

interface Consent {
  userId: string;
  service: GoogleService;
  canWrite: boolean;
}

const PAGE = '/oauth/google/consent';
const NAMES = { gmail: 'Gmail', calendar: 'Google Calendar' };

/**
 * The consent window shows no token: what its address carries stands for the user and the service,
 * and works once.
 */
const waiting = new Map<string, Consent>();

export function consentAddress(origin: string, consent: Consent): string {
  const state = randomBytes(24).toString('base64url');
  waiting.set(state, consent);
  return `${origin}${PAGE}?state=${state}`;
}

/** Google's consent page and the page on which a consent ends, both played locally. */
export function answerConsent({ method, path, query, body }: Incoming, store: Store): Reply {
  // Callback pages come first because they carry no state; the path names the service and an error
  // parameter marks failure.
  const [, service] = /^\/oauth\/(gmail|calendar)\/callback$/.exec(path) ?? [];
  if (service) return pageReply(callbackPage(NAMES[service as GoogleService], query.has('error')));

  const form = fields(body);
  // The first visit has the state in its address, the posted form in a carried field.
  const state = method === 'POST' ? text(form.state) : (query.get('state') ?? '');
  const consent = path === PAGE ? waiting.get(state) : undefined;
  // An unknown or used state ends here, and so does any other path that is not the consent page.
  if (!consent) return pageReply(endedPage, 400);
  if (method !== 'POST') return pageReply(consentPage(state, consent));

  const email = text(form.email).trim();
  const isCancelled = form.choice === 'cancel';
  // Cancelling needs no address. A mistyped one returns before the state is deleted, so the same
  // form can be sent again.
  if (!isCancelled && !/^\S+@\S+\.\S+$/.test(email)) {
    return pageReply(consentPage(state, consent, 'Please enter an e-mail address.'), 400);
  }
  waiting.delete(state);
  if (!isCancelled) connectGoogle(store, consent.userId, consent.service, email, consent.canWrite);
  // For a calendar this gives calendar=connected&email=ada%40example.com. The 303 makes the
  // browser fetch the callback with GET after its POST.
  const answer = new URLSearchParams(
    isCancelled ? { error: 'access_denied' } : { [consent.service]: 'connected', email },
  );
  return { status: 303, headers: { location: `/oauth/${consent.service}/callback?${answer}` } };
}

function consentPage(state: string, { service, canWrite }: Consent, error = ''): string {
  // Write access changes the wording for calendars only.
  const calendarUse = canWrite ? 'see your events and add new ones' : 'see your events';
  const use = service === 'gmail' ? 'send e-mails for you' : calendarUse;
  return accountPage({
    title: `Connect ${NAMES[service]}`,
    lead: `<strong>Tindral Assistant</strong> wants to ${use}. Choose an account:`,
    action: PAGE,
    carried: { state },
    others: [{ name: 'Fernhollow Sales', email: 'sales@fernhollow.example' }],
    confirm: 'Allow',
    error,
    footer: 'Practice page on your own machine, in Google’s place. No real account is touched.',
  });
}

function callbackPage(name: string, failed: boolean): string {
  const [heading, lead] = failed
    ? [`${name} is not connected`, 'Nothing was allowed.']
    : [`${name} is connected`, 'You can go back to Tindral Assistant.'];
  return shell(heading, `<h1>${heading}</h1>\n<p class="lead">${lead}</p>`);
}

const endedPage = shell(
  'Nothing to allow',
  `<h1>Nothing to allow</h1>
   <p class="lead">This page works once. Go back to Tindral Assistant and connect again.</p>`,
);
