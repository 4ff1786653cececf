type Rule = readonly [found: RegExp, shown: string];

const HAS_ACCOUNT = 'An account with this email already exists. Try signing in instead.';

/** What the service says, in the words a user can act on. The first match wins. */
const rules = {
  login: [
    [
      /Invalid login credentials/,
      'Invalid email or password. Please check your credentials or sign up for an account.',
    ],
    [/Email not confirmed/, 'Please verify your email address before signing in.'],
    [/User not found/, 'No account found with this email. Please sign up first.'],
  ],
  signup: [
    [/already (been )?registered/, HAS_ACCOUNT],
    [
      /Password should be at least (\d+)/,
      'Password is too weak. Please use at least $1 characters.',
    ],
    [/email rate limit exceeded/, 'Too many emails have been sent. Please try again in an hour.'],
  ],
  // The service has one answer for a wrong code and an old one.
  verifyOtp: [
    [
      /Token has expired|otp_expired/,
      'This code is wrong or has expired. Check it, or request a new one.',
    ],
    [/[Ii]nvalid/, 'Invalid verification code. Please check and try again.'],
  ],
} satisfies Record<string, readonly Rule[]>;

export function friendlyError(operation: keyof typeof rules, error: string): string {
  for (const [found, shown] of rules[operation]) {
    const match = found.exec(error);
    if (match) return shown.replace('$1', match[1] ?? '');
  }
  return error;
}
