import type { AuthUser } from '../../bridge/sign-in';

export function LoginScreen(_props: { onLoginSuccess: (user: AuthUser) => void }) {
  return <main>Sign in</main>;
}
