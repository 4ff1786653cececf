import { type PointerEvent, useEffect, useRef } from 'react';
import type { SettingsWindowBounds } from '../../../bridge/permissions';
import { tindralBird } from '../../app/brand';
import { Button } from '../../ui';
import { cutoutOf, isInside, type Point, panelPlace } from './cutout';
import { EnabledBadge, Explanation } from './permission-detail';
import type { GuideState, PermissionsGuide, Viewport } from './permissions-guide';
import { PERMS } from './perms';
import styles from './settings-cutout.module.css';
import { Timeline } from './timeline';

export interface StepInfo {
  current: number;
  total: number;
}

interface Props {
  state: GuideState;
  guide: PermissionsGuide;
  bounds: SettingsWindowBounds;
  viewport: Viewport;
  stepInfo?: StepInfo;
  /** The window can be seen through. */
  isTransparent: boolean;
}

/** Covers the screen around System Settings, and says beside it what to do there. */
export function SettingsCutout({ state, guide, bounds, viewport, ...rest }: Props) {
  const { stepInfo, isTransparent } = rest;
  useTransparentPage(isTransparent);
  const { focusedIdx, perms } = state;
  const { key } = PERMS[focusedIdx]!;
  const hole = cutoutOf(bounds, viewport.origin());
  const panel = panelPlace(hole, viewport.size());
  const onPointerMove = usePassThrough((point) => isInside(hole, point));

  return (
    <div className={styles.cover} onPointerMove={onPointerMove}>
      <div
        className={styles.hole}
        style={{ left: hole.x, top: hole.y, width: hole.width, height: hole.height }}
      />
      <header className={styles.head}>
        <img src={tindralBird} alt="" />
        Tindral
        {stepInfo && (
          <>
            <div className={styles.progress} aria-hidden>
              <div style={{ width: `${(stepInfo.current / stepInfo.total) * 100}%` }} />
            </div>
            <small>
              {stepInfo.current} / {stepInfo.total}
            </small>
          </>
        )}
      </header>
      <section className={styles.panel} style={panel}>
        <div className={styles.text}>
          <Explanation key={key} index={focusedIdx} />
        </div>
        <footer>
          <div role="status">
            {perms[key] === 'granted' ? (
              <EnabledBadge />
            ) : (
              <span className={styles.toggle}>
                Toggle <strong>Tindral</strong> ON
              </span>
            )}
          </div>
          <Button size="sm" onClick={guide.goBack}>
            Back
          </Button>
          <Button size="sm" onClick={() => void window.api.permissions.openSettings(key)}>
            Settings
          </Button>
        </footer>
      </section>
      <p
        className={styles.hint}
        style={{ top: hole.y + hole.height + 16, left: hole.x, width: hole.width }}
      >
        Click inside to interact with System Settings
      </p>
      <div className={styles.steps}>
        <Timeline state={state} onChoose={(index) => void guide.goToStep(index)} />
      </div>
    </div>
  );
}

/** Else the page's own paper would lie behind the hole. */
function useTransparentPage(isOn: boolean) {
  useEffect(() => {
    if (!isOn) return;
    const { style } = document.documentElement;
    style.background = 'transparent';
    return () => void style.removeProperty('background');
  }, [isOn]);
}

/** Lets clicks through the window where System Settings lies under it, and only there. */
function usePassThrough(isOverHole: (point: Point) => boolean) {
  const isPassing = useRef(false);
  const pass = (next: boolean) => {
    if (next === isPassing.current) return;
    isPassing.current = next;
    window.api.permissions.setIgnoreMouse(next);
  };
  useEffect(
    () => () => {
      if (isPassing.current) window.api.permissions.setIgnoreMouse(false);
    },
    [],
  );
  return ({ clientX, clientY }: PointerEvent) => pass(isOverHole({ x: clientX, y: clientY }));
}
