/*
 * Draws the notifications in the order given, or one sentence when there are none. It keeps no
 * state: a press on a response or on the cross goes to the caller, who changes the items and so
 * brings about the next drawing.
 */
import { Bell, CircleAlert, CircleCheck, X } from 'lucide-react';
import { timeAgo } from '../../../app/relative-time';
import { Button, IconButton } from '../../../ui';
import type { NotificationItem, NotificationResponse } from '../../core';
import styles from './notifications.module.css';

interface Props {
  items: readonly NotificationItem[];
  /**
   * Gets the whole item, as the caller needs its conversation as well as its `id`.
   */
  onAnswer: (item: NotificationItem, response: NotificationResponse) => void;
  onDismiss: (id: string) => void;
}

export function NotificationList({ items, onAnswer, onDismiss }: Props) {
  if (items.length === 0) {
    return (
      <div className={styles.empty}>
        <Bell aria-hidden />
        <p>Nothing new. What I finish while you are elsewhere is told here.</p>
      </div>
    );
  }
  // A response's label is also its key, so labels must differ within one item. Types other than
  // 'success' get the alert icon. The time passes through `toISOString`, which throws on a
  // timestamp that is no valid date.
  return (
    <ul className={styles.list}>
      {items.map((item) => (
        <li key={item.id} data-read={item.read} data-type={item.type}>
          {item.type === 'success' ? <CircleCheck aria-hidden /> : <CircleAlert aria-hidden />}
          <div className={styles.item}>
            <h3>{item.title}</h3>
            <p>{item.message}</p>
            <div className={styles.responses}>
              {item.responses.map((response) => (
                <Button
                  key={response.label}
                  size="sm"
                  variant={response.variant === 'subtle' ? 'ghost' : response.variant}
                  onClick={() => onAnswer(item, response)}
                >
                  {response.label}
                </Button>
              ))}
              <time>{timeAgo(new Date(item.timestamp).toISOString())}</time>
            </div>
          </div>
          <IconButton label="Dismiss" onClick={() => onDismiss(item.id)}>
            <X aria-hidden />
          </IconButton>
        </li>
      ))}
    </ul>
  );
}
