const STOP_TRIGGERS = new Set('stop abort wait exit interrupt pause cancel halt quit'.split(' '));
const STOP_PHRASE_RE = /^(?:please\s+)?(?:stop|pause|cancel|abort|halt|quit)(?:\s|$)/;

/**
 * Whether a message reads like an order to stop. It is one only while its conversation has something
 * running: otherwise "cancel my meeting with Bob" is a request like any other.
 */
export function isStopIntent(text: string): boolean {
  const order = text.trim().toLowerCase();
  return STOP_TRIGGERS.has(order) || STOP_PHRASE_RE.test(order);
}

/** What the agent is told with everything that was stopped. */
export const MAY_RUN =
  'A search or a campaign that had begun may still be running: look before you begin one again.';
