import { CircleAlert, CircleCheck, Eye, EyeOff } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { errorText } from '../../app/friendly-errors';
import { Button, IconButton, TextField } from '../../ui';
import styles from './key-field.module.css';

const PREFIX = 'sk-ant-';

type Check = { name: 'idle' | 'validating' | 'valid' } | { name: 'invalid'; why: string };

interface Props {
  hasKey: boolean;
  isSaving: boolean;
  /** Answers whether the key was stored. */
  onSave: (key: string) => Promise<boolean>;
}

/** A key is checked with the provider before it can be saved. */
export function KeyField({ hasKey, isSaving, onSave }: Props) {
  const [typed, setTyped] = useState('');
  const [isShown, setIsShown] = useState(false);
  const [check, setCheck] = useState<Check>({ name: 'idle' });
  const key = typed.trim();

  const edit = (text: string) => {
    setTyped(text);
    setCheck({ name: 'idle' });
  };
  const verify = async () => {
    setCheck({ name: 'validating' });
    const answer = await window.api.byok
      .validateKey(key)
      .catch(() => ({ valid: false, error: 'Validation failed' }) as const);
    const why = errorText(answer.valid ? '' : answer.error, 'Invalid API key');
    setCheck(answer.valid ? { name: 'valid' } : { name: 'invalid', why });
  };
  const save = async () => {
    if (await onSave(key)) edit('');
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (key && check.name !== 'validating' && !isSaving) {
      void (check.name === 'valid' ? save() : verify());
    }
  };

  return (
    <form onSubmit={submit}>
      <div className={styles.line}>
        <TextField
          label="Anthropic API Key"
          className={styles.field}
          type={isShown ? 'text' : 'password'}
          autoComplete="off"
          spellCheck={false}
          autoFocus={!hasKey}
          placeholder={`${PREFIX}${hasKey ? '•••••••• (saved)' : '...'}`}
          value={typed}
          // What is being checked is what would be saved.
          readOnly={isSaving || check.name === 'validating'}
          onChange={edit}
        />
        <IconButton
          className={styles.eye}
          label={isShown ? 'Hide API key' : 'Show API key'}
          onClick={() => setIsShown(!isShown)}
        >
          {isShown ? <EyeOff /> : <Eye />}
        </IconButton>
        {key && check.name === 'valid' ? (
          <Button type="submit" variant="primary" busy={isSaving && 'Saving & restarting...'}>
            Save &amp; enable
          </Button>
        ) : (
          <Button
            type="submit"
            disabled={!key || isSaving}
            busy={check.name === 'validating' && 'Checking...'}
          >
            Verify
          </Button>
        )}
      </div>
      <Status check={check} isStored={hasKey && !key} isSwitching={isSaving && !key} />
      <p className={styles.note}>
        The key is kept on this computer and sent only to Anthropic. Tindral still receives your
        conversations.
      </p>
    </form>
  );
}

interface StatusProps {
  check: Check;
  isStored: boolean;
  isSwitching: boolean;
}

function Status({ check, isStored, isSwitching }: StatusProps) {
  if (isSwitching) return <p className={styles.status}>Switching configuration...</p>;
  if (check.name === 'invalid') {
    return (
      <p className={styles.status} data-tone="bad" role="alert">
        <CircleAlert aria-hidden /> {check.why}
      </p>
    );
  }
  if (!isStored && check.name !== 'valid') return null;
  return (
    <p className={styles.status} data-tone="good" role="status">
      <CircleCheck aria-hidden /> {isStored ? 'Key saved and verified' : 'Key verified'}
    </p>
  );
}
