import { Check, CircleCheck } from 'lucide-react';
import { Button } from '../../ui';
import styles from './permission-detail.module.css';
import type { GuideState, PermissionsGuide } from './permissions-guide';
import { PERMS } from './perms';

interface Props {
  state: GuideState;
  guide: PermissionsGuide;
}

/** What the chosen permission is good for, and the button that asks for it. */
export function PermissionDetail({ state, guide }: Props) {
  const { focusedIdx, perms, activeKey, isWithoutSettings } = state;
  const { key, label } = PERMS[focusedIdx]!;
  return (
    <section>
      <p className={styles.overline}>Tindral needs {PERMS.length} permissions to get started</p>
      <Explanation key={key} index={focusedIdx} />
      <div className={styles.foot}>
        {perms[key] === 'granted' ? (
          <>
            <EnabledBadge />
            <Button size="sm" onClick={() => void guide.openSettings(focusedIdx)}>
              Review in Settings
            </Button>
          </>
        ) : (
          activeKey === null && (
            <Button variant="primary" size="lg" onClick={() => void guide.enable(key)}>
              Enable {label}
            </Button>
          )
        )}
      </div>
      <p className={styles.note} role="status">
        {isWithoutSettings && 'There is nothing to set on this system: Tindral may use it already.'}
      </p>
    </section>
  );
}

export function Explanation({ index }: { index: number }) {
  const { icon: Icon, headline, desc, features } = PERMS[index]!;
  return (
    <div className={styles.explanation}>
      <span className={styles.icon}>
        <Icon size={22} aria-hidden />
      </span>
      <h2>{headline}</h2>
      <p>{desc}</p>
      <ul>
        {features.map((feature) => (
          <li key={feature}>
            <Check size={15} aria-hidden />
            {feature}
          </li>
        ))}
      </ul>
    </div>
  );
}

export function EnabledBadge() {
  return (
    <span className={styles.enabled}>
      <CircleCheck size={16} aria-hidden />
      Enabled
    </span>
  );
}
