/** What the form is for. */
export type Mode = 'login' | 'signup';

/**
 * Texts that the sign-in screens supply themselves; the failure ones stand in when an answer
 * brings no error text.
 */
export const AUTH_LABELS = {
  PASSWORD_TOO_SHORT: 'Password must be at least 8 characters',
  LOGIN_FAILED: 'Login failed',
  SIGNUP_FAILED: 'Sign up failed',
  GOOGLE_OPENING: 'Opening browser...',
  SIGNING_IN: 'Signing in...',
  SIGNING_UP: 'Signing up...',
  VERIFICATION_FAILED: 'Verification failed. Please try again.',
  RESEND_FAILED: 'Failed to resend code.',
} as const;
