/*
 * Checks that a service message is turned into the words for its operation, and is handed back
 * unchanged when none of that operation's patterns fits.
 */
import { expect, test } from 'vitest';
import { friendlyError } from './friendly-errors';

// The patterns mind upper and lower case, so "invalid login credentials" comes back as it is. The
// 12 in the password message is carried into the shown text.
test.each([
  [
    'verifyOtp',
    'Token has expired or is invalid',
    'This code is wrong or has expired. Check it, or request a new one.',
  ],
  [
    'signup',
    'Password should be at least 12 characters.',
    'Password is too weak. Please use at least 12 characters.',
  ],
  ['verifyOtp', 'Invalid OTP', 'Invalid verification code. Please check and try again.'],
  [
    'signup',
    'email rate limit exceeded',
    'Too many emails have been sent. Please try again in an hour.',
  ],
  ['login', 'Email not confirmed', 'Please verify your email address before signing in.'],
  ['login', 'invalid login credentials', 'invalid login credentials'],
  [
    'signup',
    'User already registered',
    'An account with this email already exists. Try signing in instead.',
  ],
] as const)('%s: %s', (operation, told, shown) => {
  expect(friendlyError(operation, told)).toBe(shown);
});
