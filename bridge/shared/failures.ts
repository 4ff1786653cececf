/**
 * What can go wrong inside the application, by name. A failure travels, and is stored, as the text that
 * stands here, behind which a detail may follow; the page has words for each. Whoever fails in one of
 * these ways says so with this table, and nobody searches our own texts for clues.
 */
export const FAILURES = {
  agentInterrupted: 'The agent ended before it had finished',
  agentMute: 'The agent ended without a reply',
  agentStuck: 'The agent gives no sign of life',
  filesNotSaved: 'Failed to save attachments',
  backendAway: 'backend_unavailable',
  noSignIn: 'Not authenticated',
  signInLapsed: 'Session expired - please log in again',
  noConnection: 'Not connected',
  answerLost: 'The connection broke before the answer came',
  noAnswer: 'No answer came over the network',
  strangersAnswer: 'Somebody else on the network answered in place of the backend',
  tookTooLong: 'Request timeout',
  gatewayDown: 'Gateway not running',
  gatewayAway: 'Gateway not connected',
  gatewaySilent: 'The gateway does not answer',
  gatewayPortTaken: 'Another program has the gateway port',
  gatewayNotStarted: 'Failed to start gateway',
  gatewayCrashed: 'Gateway process exited unexpectedly',
} as const;

export type Failure = keyof typeof FAILURES;

const byName = Object.entries(FAILURES) as [Failure, string][];

export const failureIn = (text: string): Failure | undefined =>
  byName.find(([, says]) => text.startsWith(says))?.[0];

/** Whether what failed may have been done all the same. */
export const mayBeDone = ({ message }: Error): boolean => failureIn(message) === 'answerLost';
