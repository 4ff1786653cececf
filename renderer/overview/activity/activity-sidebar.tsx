/*
 * Shows the activity panel: sections for what needs input, runs, is paused, is queued or was done
 * today, each left out when it has nothing to show. useActivity supplies the five lists; the first
 * three become cards, the others plain rows. A click on a card's name or on a finished
 * conversation goes through show, which picks the conversation and makes the chat the active
 * sidebar item. The panel also remembers which card is expanded and whether the task calendar is
 * open.
 */
import { CalendarDays, Check, X } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { dateFormat } from '../../app/date-format';
import { errorText } from '../../app/friendly-errors';
import { useUI } from '../../app/ui-state';
import { lastUse, useChat } from '../../chat';
import { Badge, EmptyState, IconButton, useLayer } from '../../ui';
import { ActivityCalendar } from './activity-calendar';
import { ActivityCard } from './activity-card';
import styles from './activity-sidebar.module.css';
import { type ActivityItem, useActivity } from './use-activity';

/** Over everything but the rail: what the agent is at, what waits for the user, what is done. */
export function ActivitySidebar({ onClose }: { onClose: () => void }) {
  // Points at the section below, whose tabIndex of -1 lets code focus it while it stays out of the
  // tab order.
  const layer = useRef<HTMLElement>(null);
  useLayer(layer, onClose);
  const { attention, running, paused, waiting, doneToday } = useActivity();
  // The key of the one open card, with its kind in front; opening another card closes it.
  const [expanded, setExpanded] = useState<string>();
  const [hasCalendar, setHasCalendar] = useState(false);
  const show = useShow();
  // Has to name each list that gets a section, or the empty message would stand beside a filled
  // one.
  const isEmpty = [attention, running, paused, waiting, doneToday].every(
    ({ length }) => length === 0,
  );
  // Attention items carry an error as their current action, so errorText words it first. That
  // happens on a copy, which leaves the item from useActivity as it was.
  const cards = (items: readonly ActivityItem[], kind: 'attention' | 'running' | 'paused') =>
    items.map((item) => {
      // With the kind in the key, an item that goes from "running-7" to "paused-7" gets a fresh
      // card, and that card starts closed.
      const key = `${kind}-${item.id}`;
      return (
        <ActivityCard
          key={key}
          item={
            kind === 'attention'
              ? { ...item, currentAction: errorText(item.currentAction, '') }
              : item
          }
          kind={kind}
          isExpanded={expanded === key}
          onExpand={(isExpanded) => setExpanded(isExpanded ? key : undefined)}
          onOpen={() => show(item.conversationId, item.requestId)}
        />
      );
    });

  return (
    <section
      ref={layer}
      className={styles.sidebar}
      role="dialog"
      aria-label="Activity"
      tabIndex={-1}
    >
      <header className={styles.head}>
        <h1>Activity</h1>
        {running.length > 0 && (
          <span className={styles.running}>
            <i data-tone="success" />
            {running.length} running
          </span>
        )}
        <div>
          <IconButton label="Task Calendar" onClick={() => setHasCalendar(true)}>
            <CalendarDays aria-hidden />
          </IconButton>
          <IconButton label="Close activity" onClick={onClose}>
            <X aria-hidden />
          </IconButton>
        </div>
      </header>
      <div className={styles.column}>
        <Section title="Needs Input" tone="accent" count={attention.length}>
          {cards(attention, 'attention')}
        </Section>
        <Section title="In Progress" tone="success" isShown={running.length > 0}>
          {cards(running, 'running')}
        </Section>
        <Section title="Paused" count={paused.length}>
          {cards(paused, 'paused')}
        </Section>
        <Section title="Queued" count={waiting.length}>
          <ul className={styles.rows}>
            {waiting.map(({ id, name }) => (
              <li key={id}>
                <i />
                {name}
              </li>
            ))}
          </ul>
        </Section>
        <Section title="Completed Today" count={doneToday.length}>
          <ul className={styles.rows}>
            {doneToday.map((conversation) => (
              <li key={conversation.id}>
                <Check size={14} aria-hidden />
                <button type="button" className={styles.name} onClick={() => show(conversation.id)}>
                  {conversation.name}
                </button>
                <time>{timeOfDay(lastUse(conversation))}</time>
              </li>
            ))}
          </ul>
        </Section>
        {isEmpty && (
          <EmptyState
            icon={Check}
            title="No activity yet"
            text="Start a conversation to get going"
          />
        )}
      </div>
      {hasCalendar && <ActivityCalendar onClose={() => setHasCalendar(false)} onShow={show} />}
    </section>
  );
}

const timeOfDay = dateFormat({ hour: '2-digit', minute: '2-digit' });

/** Opens a conversation, at one of its messages if told which. */
function useShow() {
  // Hooks can be called only while rendering, so they are read here, and the function returned
  // below is free to run later from a click.
  const ui = useUI();
  const { conversations, showMessage } = useChat();
  return (conversationId: string, messageId?: string) => {
    // Only undefined means that no message was named; any other id goes to showMessage together
    // with its conversation.
    if (messageId === undefined) conversations.switchTo(conversationId);
    else showMessage(conversationId, messageId);
    // Needed on both paths: choosing a conversation does not by itself go through the sidebar
    // state.
    ui.setActiveSidebarItem('chat');
  };
}

interface SectionProps {
  title: string;
  tone?: 'accent' | 'success';
  /**
   * Decides by itself whether the section shows, unless isShown is given, and appears as a badge
   * when above 0.
   */
  count?: number;
  isShown?: boolean;
  children: ReactNode;
}

/**
 * The default of isShown reads count, so count has to come before it in this pattern. In Progress
 * passes isShown alone: its count stays 0 and no badge appears, as the panel's head already tells
 * the number running.
 */
function Section({ title, tone, count = 0, isShown = count > 0, children }: SectionProps) {
  if (!isShown) return null;
  return (
    <section aria-label={title}>
      <h2>
        {tone && <i data-tone={tone} />}
        {title}
        {count > 0 && <Badge>{count}</Badge>}
      </h2>
      {children}
    </section>
  );
}
