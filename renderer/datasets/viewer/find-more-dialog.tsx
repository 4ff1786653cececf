/*
 * Asks how many more rows to search for and starts that search. The count is held here and changed
 * by RowCountPicker; the mutation from useFindMore supplies the busy state and the error. Success
 * closes the dialog, and a failure keeps it open with the count unchanged.
 */
import { useState } from 'react';
import { getFriendlyErrorMessage } from '../../app/friendly-errors';
import { Banner, Button, Dialog } from '../../ui';
import { RowCountPicker } from '../row-count-picker';
import { type AdditionProps, useFindMore } from './additions';
import styles from './viewer.module.css';

/**
 * Must hold the starting count of 10, or the picker would open with its text field instead of the
 * buttons.
 */
const COUNT_OPTIONS = [5, 10, 25, 50];

export function FindMoreDialog({ onClose, ...target }: AdditionProps) {
  // Drops to 0 while the custom field is empty, which disables the search button until a digit is
  // typed.
  const [count, setCount] = useState(10);
  const { isPending, error, mutate } = useFindMore(target);
  return (
    <Dialog
      open
      onClose={onClose}
      title="Find more results"
      description="We'll search for more rows matching the same criteria and append them."
      actions={
        <>
          <Button disabled={isPending} onClick={onClose}>
            Cancel
          </Button>
          <Button
            variant="primary"
            busy={isPending && 'Starting…'}
            disabled={count < 1}
            onClick={() => mutate(count, { onSuccess: onClose })}
          >
            Find {count} more
          </Button>
        </>
      }
    >
      <p className={styles.caption}>How many?</p>
      <RowCountPicker
        value={count}
        onChange={setCount}
        disabled={isPending}
        size="md"
        options={COUNT_OPTIONS}
      />
      {error && (
        <Banner tone="error" className={styles.dialogError}>
          {getFriendlyErrorMessage(error).message}
        </Banner>
      )}
    </Dialog>
  );
}
