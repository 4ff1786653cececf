import { type FormEvent, useId, useState } from 'react';
import { getFriendlyErrorMessage } from '../../app/friendly-errors';
import { Banner, Button, Dialog, TextField } from '../../ui';
import type { Request } from './additions';
import styles from './viewer.module.css';

const SUGGESTIONS = [
  'LinkedIn URL',
  'Company website',
  'Employee count',
  'Last funding round',
  'HQ location',
  'Industry',
];

interface Props {
  request: Request<string>;
  onClose: () => void;
}

export function AddColumnDialog({ request, onClose }: Props) {
  const [name, setName] = useState('');
  const formId = useId();
  const { isPending, error, mutate } = request;

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (name.trim() && !isPending) mutate(name.trim(), { onSuccess: onClose });
  };
  return (
    <Dialog
      open
      onClose={onClose}
      title="Add column"
      description="Describe the data point you want. We'll enrich every row."
      actions={
        <>
          <Button disabled={isPending} onClick={onClose}>
            Cancel
          </Button>
          <Button
            variant="primary"
            type="submit"
            form={formId}
            busy={isPending && 'Starting…'}
            disabled={!name.trim()}
          >
            Add & enrich
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={submit}>
        <TextField
          data-autofocus
          aria-label="Column"
          placeholder="e.g. CEO email"
          value={name}
          onChange={setName}
          readOnly={isPending}
        />
      </form>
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
