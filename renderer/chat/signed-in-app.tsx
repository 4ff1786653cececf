import type { AuthUser } from '../../bridge/sign-in';

export interface SignedInAppProps {
  user: AuthUser;
  /** Called once the user has signed out. */
  onLogout: () => void;
}

/** Everything a signed-in user sees. */
export function SignedInApp({ user }: SignedInAppProps) {
  return <main>{user.email}</main>;
}
