import { expect, test } from 'vitest';
import { calendar, gmail, readOutcome } from './google-consent';

const GMAIL = 'https://app.example/oauth/gmail/callback';
const CALENDAR = 'https://app.example/oauth/calendar/callback';

test.each([
  [gmail, `${GMAIL}?gmail=connected`, { email: '' }],
  [gmail, `${GMAIL}?error=access_denied`, { error: 'access_denied' }],
  [gmail, GMAIL, { error: 'oauth_failed' }],
  // The consent page itself carries the address on which it is to end.
  [gmail, `https://accounts.example/auth?redirect_uri=${GMAIL}`, null],
  [
    calendar,
    `${CALENDAR}?calendar=connected&email=ada%40example.com`,
    { email: 'ada@example.com' },
  ],
  [calendar, `${CALENDAR}?calendar=connected`, { email: '' }],
  [calendar, `${CALENDAR}?gmail=connected`, { error: 'oauth_failed' }],
  [calendar, `${CALENDAR}/more?calendar=connected`, null],
])('%# the consent window at %2$s', (service, address, outcome) => {
  expect(readOutcome(service, address)).toEqual(outcome);
});
