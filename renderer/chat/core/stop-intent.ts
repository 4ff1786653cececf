const STOP_TRIGGERS = new Set([
  'stop',
  'abort',
  'wait',
  'exit',
  'interrupt',
  'pause',
  'cancel',
  'halt',
  'quit',
]);
const STOP_PHRASE_RE = /^(please\s+)?(stop|pause|cancel|abort|halt|quit)(\s|$)/i;

/** Whether a text reads as "stop what you are doing". The main process holds the same test. */
export function isStopIntent(text: string): boolean {
  const said = text.trim().toLowerCase();
  return STOP_TRIGGERS.has(said) || STOP_PHRASE_RE.test(said);
}
