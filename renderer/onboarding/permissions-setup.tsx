import { tindralBird } from '../app/brand';
import { Button } from '../ui';
import styles from './permissions-setup.module.css';

/** Says, before the first start on macOS, which accesses the system will ask for, and when. */
export function PermissionsSetup({ onComplete }: { onComplete: () => void }) {
  const finish = () => {
    localStorage.setItem('tindral_permissions_setup_completed', 'true');
    // Nobody may be signed in yet; the setup is complete all the same.
    window.api.user
      .updateProfile({ permissions_setup_completed_at: new Date().toISOString() })
      .catch(() => {});
    onComplete();
  };

  return (
    <main className={styles.screen}>
      <section className={styles.card}>
        <img src={tindralBird} alt="" width={56} height={56} />
        <h1>Before you start</h1>
        <p>
          Your Mac asks for access to the microphone and the screen when you first record a meeting.
          Nothing is recorded before you say so.
        </p>
        <Button variant="primary" size="lg" onClick={finish} autoFocus>
          Continue
        </Button>
      </section>
    </main>
  );
}
