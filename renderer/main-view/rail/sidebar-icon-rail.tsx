/*
 * Draws the narrow navigation column and turns clicks into changes of the shared UI state. The
 * selected item and the list of panels come from outside; the rail itself holds nothing but
 * whether it is expanded. Every entry goes through the same button component, so labels, the
 * current mark and the unread mark behave alike. The last entry reflects update and connection
 * state, and its click either installs a waiting update or opens settings. Clicks bubble up to the
 * nav element, where the hover logic folds the rail after the button's own handler has run.
 */
import { MessageCircle, Moon, Settings, Sun } from 'lucide-react';
import { type ComponentProps, Fragment, useEffect, useRef, useState } from 'react';
import { tindralLogo } from '../../app/brand';
import { useTheme } from '../../app/theme';
import { type SidebarItemId, useUI, useUIState } from '../../app/ui-state';
import { useUpdateStatus } from '../../app/use-update-status';
import { useConnection, useConversations } from '../../chat';
import { Tooltip } from '../../ui';
import { panels } from '../panels/panels';
import styles from './sidebar-icon-rail.module.css';
import { railStatus } from './status';

/**
 * Sets the order of the groups and also works as a filter: a panel shows up only if its rail entry
 * names one of these strings exactly. A panel without a rail entry gets no button.
 */
const GROUPS = ['PIPELINE', 'INTELLIGENCE'] as const;

/** The way to every panel. It opens out under a resting pointer, over the panel beside it. */
export function SidebarIconRail() {
  const ui = useUI();
  const { activeSidebarItem } = useUIState();
  // The rest of the result is pointer and click handlers, spread onto the nav so that one set
  // serves all the buttons inside it.
  const { isExpanded, ...hover } = useHoverExpansion();
  const hasUnread = useConversations().some((conversation) => conversation.hasUnread);
  const open = (id: SidebarItemId) => ui.setActiveSidebarItem(id);
  // Shared by the Settings button and the status button. Home is selected before the settings
  // open, so that is the item marked as current on the rail behind them.
  const openSettings = () => {
    open('home');
    ui.openSettings();
  };
  return (
    <div className={styles.column}>
      <nav className={styles.rail} aria-label="Main" data-expanded={isExpanded} {...hover}>
        <RailButton
          id="nav-home"
          label="Home"
          caption="Tindral"
          isExpanded={isExpanded}
          isCurrent={activeSidebarItem === 'home'}
          onClick={() => open('home')}
        >
          <img src={tindralLogo} alt="Tindral" />
        </RailButton>
        <RailButton
          id="nav-chat"
          label="Chat"
          isExpanded={isExpanded}
          isCurrent={activeSidebarItem === 'chat'}
          hasNews={hasUnread}
          onClick={() => open('chat')}
        >
          <MessageCircle aria-hidden />
        </RailButton>
        {GROUPS.map((group) => (
          <Fragment key={group}>
            <GroupHeader label={group} />
            {Object.entries(panels).map(
              ([id, { label, rail }]) =>
                rail?.group === group && (
                  <RailButton
                    key={id}
                    id={`nav-${id}`}
                    label={label}
                    isExpanded={isExpanded}
                    isCurrent={id === activeSidebarItem}
                    tour={`sidebar-${id}`}
                    onClick={() => open(id)}
                  >
                    <rail.icon aria-hidden />
                  </RailButton>
                ),
            )}
          </Fragment>
        ))}
        <div className={styles.space} />
        <ThemeToggle isExpanded={isExpanded} />
        <RailButton
          id="nav-settings"
          label="Settings"
          isExpanded={isExpanded}
          tour="settings-btn"
          onClick={openSettings}
        >
          <Settings aria-hidden />
        </RailButton>
        <StatusButton isExpanded={isExpanded} onSettingsClick={openSettings} />
      </nav>
    </div>
  );
}

/**
 * The native button props pass through as well, which is how id, onClick and a replaced title
 * reach the element.
 */
interface ButtonProps extends ComponentProps<'button'> {
  label: string;
  /** Shown beside the icon, when that isn't the label. */
  caption?: string;
  isExpanded: boolean;
  isCurrent?: boolean;
  /** There is something behind it that the user hasn't read. */
  hasNews?: boolean;
  tour?: string;
}

/**
 * The label is the accessible name and stays the same whether the rail is folded or not; the
 * caption is only the visible text and falls back to the label. That is why Home can show another
 * word while it is still announced as Home. Because the remaining props are spread last, a caller
 * can override what is set above them, even with an explicit undefined.
 */
function RailButton({
  label,
  caption = label,
  isExpanded,
  isCurrent,
  hasNews = false,
  tour,
  children,
  ...rest
}: ButtonProps) {
  // The native title appears only while folded, since the caption can be read once the rail is
  // open. Unread news is put into the description as well, because the mark on the icon is visual
  // only.
  return (
    <button
      type="button"
      className={styles.item}
      aria-label={label}
      aria-current={isCurrent ? 'page' : undefined}
      aria-description={hasNews ? 'New replies' : undefined}
      title={isExpanded ? undefined : label}
      data-demo-tour={tour}
      {...rest}
    >
      <span className={styles.icon} data-news={hasNews}>
        {children}
      </span>
      <span className={styles.label}>{caption}</span>
    </button>
  );
}

/**
 * Hidden from assistive technology, so there the buttons of both groups read as one plain run.
 */
function GroupHeader({ label }: { label: string }) {
  return (
    <div className={styles.group} aria-hidden>
      <span className={styles.label}>{label}</span>
    </div>
  );
}

function ThemeToggle({ isExpanded }: { isExpanded: boolean }) {
  const { theme, setTheme } = useTheme();
  // Icon and label name the theme in force, not the one a click brings: with dark active it shows
  // the moon and "Theme: Dark", and the click sets light.
  const Icon = theme === 'dark' ? Moon : Sun;
  return (
    <RailButton
      id="nav-theme-toggle"
      label={`Theme: ${theme === 'dark' ? 'Dark' : 'Light'}`}
      isExpanded={isExpanded}
      onClick={() => setTheme(theme === 'light' ? 'dark' : 'light')}
    >
      <Icon aria-hidden />
    </RailButton>
  );
}

function StatusButton({
  isExpanded,
  onSettingsClick,
}: {
  isExpanded: boolean;
  onSettingsClick: () => void;
}) {
  // News of an update outranks the connection here, so the dot may say nothing about being offline
  // while a download runs.
  const status = railStatus(useUpdateStatus(), useConnection().status);
  // The promise is caught here because a click handler has nobody to pass a rejection on to; a
  // failure is logged and the app keeps running.
  const install = () =>
    window.api.updater
      .quitAndInstall()
      .catch((error) => console.error('[Updater] quit-and-install failed:', error));
  // The explicit undefined title removes the native one that RailButton would set, so the two
  // hints don't appear together. The percentage is compared with undefined, not tested for truth,
  // so that a download at 0 still shows the ring. The dot is keyed by tone: a change from
  // connecting to retrying keeps the same element, one from warning to success mounts a new one.
  return (
    <Tooltip text={isExpanded ? '' : status.tooltip} side="right">
      <RailButton
        id="nav-connection-status"
        label={status.name}
        caption={status.label}
        title={undefined}
        isExpanded={isExpanded}
        onClick={status.isUpdateReady ? install : onSettingsClick}
      >
        {status.percent === undefined ? (
          // A new state draws the eye again.
          <span key={status.tone} className={styles.dot} data-tone={status.tone} />
        ) : (
          <ProgressRing percent={status.percent} />
        )}
      </RailButton>
    </Tooltip>
  );
}

/**
 * With pathLength at 100 the dash length is the percentage itself: 40 draws 40 hundredths of the
 * circle. The gap of 100 is long enough that no second dash starts on the same turn.
 */
function ProgressRing({ percent }: { percent: number }) {
  return (
    <svg className={styles.ring} viewBox="0 0 14 14" aria-hidden>
      <circle cx="7" cy="7" r="6" />
      <circle cx="7" cy="7" r="6" pathLength="100" strokeDasharray={`${percent} 100`} />
      <circle cx="7" cy="7" r="2" />
    </svg>
  );
}

/**
 * How long the pointer must rest before the rail opens, in milliseconds.
 */
const HOVER_MS = 200;

/**
 * A pointer that only crosses the rail doesn't open it. After a click it gives the view free that was
 * asked for, until the pointer comes anew.
 */
function useHoverExpansion() {
  const [isExpanded, setIsExpanded] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Drops a pending timer on unmount, so it can't set state afterwards.
  useEffect(() => () => clearTimeout(timer.current), []);
  // Clearing the timer matters as much as folding: a click within the first 200 ms would otherwise
  // be followed by the rail opening over the view just chosen.
  const fold = () => {
    clearTimeout(timer.current);
    setIsExpanded(false);
  };
  return {
    isExpanded,
    // Enter doesn't fire again while the pointer moves among the buttons, which keeps the rail
    // folded after a click until the pointer has left and come back.
    onPointerEnter: () => {
      timer.current = setTimeout(() => setIsExpanded(true), HOVER_MS);
    },
    onPointerLeave: fold,
    onClick: fold,
  };
}
