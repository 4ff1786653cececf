import { expect, test } from 'vitest';
import { readCallback } from './deep-links';

const missing = { error: 'Sign-in callback missing tokens' };

test.each([
  ['?code=one-time', { code: 'one-time' }],
  ['?code=one-time#state', { code: 'one-time' }],
  ['?error=denied', { error: 'denied' }],
  ['?error=denied&error_description=You+said+no%21', { error: 'You said no!' }],
  ['?code=one-time&error=denied&error_description=', { error: 'denied' }],
  // Anyone can make a link with tokens of their own; only a code is bound to the waiting sign-in.
  ['#access_token=a&refresh_token=b', missing],
  ['?code=', missing],
  ['', missing],
])('the callback "%s" is read as %j', (rest, result) => {
  expect(readCallback(`tindral://auth/callback${rest}`)).toEqual(result);
});
