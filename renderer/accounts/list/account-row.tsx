import { memo } from 'react';
import { timeAgo } from '../../app/relative-time';
import type { Account } from '../data/records';
import { getSubtitle } from '../data/words';
import styles from './account-list.module.css';
import { TypeMark } from './type-mark';

interface Props {
  account: Account;
  /** Shown beside the list. */
  isOpen: boolean;
  onOpen: (accountId: string) => void;
}

export const AccountRow = memo(function AccountRow({ account, isOpen, onOpen }: Props) {
  const { id, display_name, entity_type, last_activity_at } = account;
  return (
    <button
      type="button"
      className={styles.row}
      aria-current={isOpen || undefined}
      aria-label={`Open ${display_name}`}
      onClick={() => onOpen(id)}
    >
      <TypeMark type={entity_type} />
      <span className={styles.words}>
        <strong>{display_name}</strong>
        <time>{timeAgo(last_activity_at)}</time>
        <small>{getSubtitle(account)}</small>
      </span>
    </button>
  );
});
