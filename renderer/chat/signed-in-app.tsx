import type { AuthUser } from '../../bridge/sign-in';

export function SignedInApp({ user, onLogout }: { user: AuthUser; onLogout: () => void }) {
  return (
    <main style={{ padding: 64 }}>
      <p>Signed in as {user.email}</p>
      <button type="button" onClick={() => window.api.auth.logout().then(onLogout)}>
        Sign out
      </button>
    </main>
  );
}
