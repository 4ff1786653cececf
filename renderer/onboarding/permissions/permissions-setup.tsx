import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { systemClock } from '../../../bridge/shared/clock';
import { tindralLogo } from '../../app/brand';
import { useValue } from '../../app/use-value';
import { Button } from '../../ui';
import { PermissionDetail } from './permission-detail';
import { PermissionList } from './permission-list';
import { PermissionsCelebration } from './permissions-celebration';
import { PermissionsGuide, type Viewport } from './permissions-guide';
import styles from './permissions-setup.module.css';
import { PERMS } from './perms';
import { SettingsCutout, type StepInfo } from './settings-cutout';
import { Timeline } from './timeline';

interface Props {
  /** Part of the setup wizard, whose buttons lead on. Alone, the screen fills its window. */
  inline?: boolean;
  /** Where the wizard is. */
  stepInfo?: StepInfo;
  /** The user has finished; only alone. */
  onComplete?: () => void;
}

const viewport: Viewport = {
  size: () => ({ width: innerWidth, height: innerHeight }),
  // The window's frame is the same on both sides, and what it has at the top is its title.
  origin: () => {
    const frame = (outerWidth - innerWidth) / 2;
    return { x: screenX + frame, y: screenY + outerHeight - innerHeight - frame };
  },
  onResize: (listener) => {
    addEventListener('resize', listener);
    return () => removeEventListener('resize', listener);
  },
};

/** Leads through what macOS lets a program do only when the user agrees. */
export function PermissionsSetup({ inline = false, stepInfo, onComplete }: Props) {
  const [guide] = useState(
    () => new PermissionsGuide({ api: window.api.permissions, clock: systemClock, viewport }),
  );
  useEffect(() => guide.start(), [guide]);
  const state = useValue(guide.state);
  const [isDone, setIsDone] = useState(false);
  const { isReady, perms, activeKey, bounds } = state;

  if (!isReady) {
    return (
      <div className={styles.loading}>
        <img src={tindralLogo} alt="Tindral" />
      </div>
    );
  }
  if (isDone) return <PermissionsCelebration perms={perms} onComplete={onComplete} />;
  if (activeKey && bounds) {
    const cutout = (
      <SettingsCutout
        state={state}
        guide={guide}
        bounds={bounds}
        viewport={viewport}
        stepInfo={stepInfo}
        isTransparent={!inline}
      />
    );
    return inline ? createPortal(cutout, document.body) : cutout;
  }

  const granted = PERMS.filter(({ key }) => perms[key] === 'granted').length;
  const isAll = granted === PERMS.length;
  const columns = (
    <div className={styles.columns}>
      <PermissionDetail state={state} guide={guide} />
      <div className={styles.list}>
        <PermissionList state={state} guide={guide} />
        {!inline && (
          <div className={styles.actions}>
            <Button
              size="lg"
              variant={isAll ? 'primary' : 'secondary'}
              onClick={() => setIsDone(true)}
            >
              {isAll ? 'Continue to Tindral' : `Continue (${granted}/${PERMS.length})`}
            </Button>
            {!isAll && (
              <Button variant="link" onClick={() => setIsDone(true)}>
                Skip and set up later
              </Button>
            )}
          </div>
        )}
      </div>
    </div>
  );
  if (inline) return columns;
  return (
    <main className={styles.window} aria-label="Permissions">
      <header className={styles.brand}>
        <img src={tindralLogo} alt="" />
        Tindral
      </header>
      {columns}
      <Timeline state={state} onChoose={guide.selectRow} />
    </main>
  );
}
