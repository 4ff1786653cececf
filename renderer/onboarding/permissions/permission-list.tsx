import { ArrowUpRight, Check } from 'lucide-react';
import { IconButton, RingSpinner } from '../../ui';
import styles from './permission-list.module.css';
import type { GuideState, PermissionsGuide } from './permissions-guide';
import { PERMS } from './perms';

interface Props {
  state: GuideState;
  guide: PermissionsGuide;
}

export function PermissionList({ state, guide }: Props) {
  const { perms, focusedIdx, activeKey, justGranted } = state;
  return (
    <section aria-label="Permissions">
      <h3 className={styles.heading}>Permissions</h3>
      <ol className={styles.rows}>
        {PERMS.map(({ key, label, sub }, index) => {
          const isGranted = perms[key] === 'granted';
          const status = isGranted ? 'Enabled' : key === activeKey ? 'Waiting' : 'Enable';
          return (
            <li key={key} className={styles.row} data-focused={index === focusedIdx}>
              <button
                type="button"
                className={styles.choose}
                aria-current={index === focusedIdx}
                onClick={() => guide.selectRow(index)}
              >
                <Mark number={index + 1} isGranted={isGranted} isNew={justGranted.has(key)} />
                <span className={styles.text}>
                  <strong>{label}</strong>
                  <small>{sub}</small>
                </span>
                <span className={styles.status} data-status={status}>
                  {status === 'Enabled' && <Check size={14} aria-hidden />}
                  {status === 'Waiting' && <RingSpinner size="sm" variant="inherit" />}
                  {status}
                </span>
              </button>
              <IconButton
                label={`Open ${label} in System Settings`}
                onClick={() => void guide.openSettings(index)}
              >
                <ArrowUpRight />
              </IconButton>
            </li>
          );
        })}
      </ol>
    </section>
  );
}

/** The number of a permission, and a tick once it is given. */
export function Mark(props: { number: number; isGranted: boolean; isNew?: boolean }) {
  return (
    <span className={styles.mark} data-granted={props.isGranted} data-new={props.isNew}>
      {props.isGranted ? <Check size={14} aria-hidden /> : props.number}
    </span>
  );
}
