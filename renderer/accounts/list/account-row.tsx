/*
 * Draws one account as a list row and passes its id on when it is clicked.
 */
import { memo } from 'react';
import { timeAgo } from '../../app/relative-time';
import { ListRow } from '../../ui';
import type { Account } from '../data/records';
import { getSubtitle } from '../data/words';
import { TypeMark } from './type-mark';

interface Props {
  account: Account;
  /** Shown beside the list. */
  isOpen: boolean;
  onOpen: (accountId: string) => void;
}

/**
 * Memoized, so a row renders again only when a prop changes; this relies on the parent passing an
 * onOpen that stays the same.
 */
export const AccountRow = memo(function AccountRow({ account, isOpen, onOpen }: Props) {
  const { id, display_name, entity_type, last_activity_at } = account;
  return (
    <ListRow
      mark={<TypeMark type={entity_type} />}
      title={display_name}
      detail={getSubtitle(account)}
      time={timeAgo(last_activity_at)}
      isOpen={isOpen}
      aria-label={`Open ${display_name}`}
      onClick={() => onOpen(id)}
    />
  );
});
