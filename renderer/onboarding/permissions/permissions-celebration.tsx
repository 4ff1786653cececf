import { Check } from 'lucide-react';
import type { PermissionStatus } from '../../../bridge/permissions';
import { messageOf } from '../../../bridge/shared/message-of';
import { remember } from '../../app/local-notes';
import { Button } from '../../ui';
import { AllSet } from '../all-set';
import styles from './permissions-celebration.module.css';
import { PERMS } from './perms';

interface Props {
  perms: PermissionStatus;
  onComplete?: () => void;
}

/** What was left for later has no tick. */
export function PermissionsCelebration({ perms, onComplete }: Props) {
  const finish = () => {
    remember('tindral_permissions_setup_completed', 'true');
    window.api.user
      .updateProfile({ permissions_setup_completed_at: new Date().toISOString() })
      .catch((error) =>
        console.error('[PermissionsSetup] Failed to sync completion to backend:', messageOf(error)),
      );
    onComplete?.();
  };
  return (
    <AllSet text="Tindral is ready to capture your meetings, generate action items, and keep you on top of everything — automatically.">
      <ul className={styles.list}>
        {PERMS.map(({ key, label }) => (
          <li key={key}>
            {perms[key] === 'granted' && <Check size={15} aria-label="Enabled:" />}
            {label}
          </li>
        ))}
      </ul>
      <Button variant="primary" size="lg" autoFocus onClick={finish}>
        Get started with Tindral
      </Button>
    </AllSet>
  );
}
