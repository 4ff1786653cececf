/*
 * Asks for the name of a new column and starts looking it up for the dataset. The name lives in
 * local state, filled by typing or by a suggestion, and is trimmed when submitted. The mutation
 * from useAddColumn supplies the busy state and the error; success closes the dialog, while a
 * failure leaves it open with the name still there to try again.
 */
import { useState } from 'react';
import { getFriendlyErrorMessage } from '../../app/friendly-errors';
import { Banner, Button, Dialog, TextField } from '../../ui';
import { type AdditionProps, useAddColumn } from './additions';
import styles from './viewer.module.css';

const SUGGESTIONS = [
  'LinkedIn URL',
  'Company website',
  'Employee count',
  'Last funding round',
  'HQ location',
  'Industry',
];

/**
 * Two names meet here: the dataset's stays inside target, for the messages of the mutation, and
 * the state below is the column's.
 */
export function AddColumnDialog({ onClose, ...target }: AdditionProps) {
  const [name, setName] = useState('');
  const { isPending, error, mutate } = useAddColumn(target);

  return (
    <Dialog
      open
      onClose={onClose}
      title="Add column"
      onSubmit={() => mutate(name.trim(), { onSuccess: onClose })}
      description="Describe the data point you want. We'll enrich every row."
      actions={
        <>
          <Button disabled={isPending} onClick={onClose}>
            Cancel
          </Button>
          <Button
            variant="primary"
            type="submit"
            busy={isPending && 'Starting…'}
            disabled={!name.trim()}
          >
            Add & enrich
          </Button>
        </>
      }
    >
      <TextField
        data-autofocus
        aria-label="Column"
        placeholder="e.g. CEO email"
        value={name}
        onChange={setName}
        readOnly={isPending}
      />
      <p className={styles.caption}>Suggestions</p>
      <div className={styles.suggestions}>
        {SUGGESTIONS.map((text) => (
          <Button key={text} size="sm" disabled={isPending} onClick={() => setName(text)}>
            {text}
          </Button>
        ))}
      </div>
      {error && (
        <Banner tone="error" className={styles.dialogError}>
          {getFriendlyErrorMessage(error).message}
        </Banner>
      )}
    </Dialog>
  );
}
