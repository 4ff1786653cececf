type Rule = readonly [found: string, shown: string];

/** What the service says, in the words a user can act on. The first match wins. */
const rules = {
  login: [
    [
      'Invalid login credentials',
      'Invalid email or password. Please check your credentials or sign up for an account.',
    ],
    ['Email not confirmed', 'Please verify your email address before signing in.'],
    ['User not found', 'No account found with this email. Please sign up first.'],
  ],
  signup: [
    ['already registered', 'An account with this email already exists. Try signing in instead.'],
    [
      'already been registered',
      'An account with this email already exists. Try signing in instead.',
    ],
    ['Password should be', 'Password is too weak. Please use at least 8 characters.'],
  ],
  verifyOtp: [
    ['Token has expired', 'This code has expired. Please request a new one.'],
    ['otp_expired', 'This code has expired. Please request a new one.'],
    ['Invalid', 'Invalid verification code. Please check and try again.'],
    ['invalid', 'Invalid verification code. Please check and try again.'],
  ],
} satisfies Record<string, readonly Rule[]>;

export function friendlyError(operation: keyof typeof rules, error: string): string {
  return rules[operation].find(([found]) => error.includes(found))?.[1] ?? error;
}
