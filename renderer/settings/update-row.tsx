/*
 * Lets the user check for a new version and shows how a download is going. Two sources feed the
 * one line of text: the running status from useUpdateStatus and the answer to the last manual
 * check. The status goes first, then that answer, then the idle hint.
 */
import { useState } from 'react';
import type { UpdateCheckResult } from '../../bridge/updates';
import { type UpdateStatus, useUpdateStatus } from '../app/use-update-status';
import { Button, ProgressBar } from '../ui';
import { Row } from './group';

export function UpdateRow() {
  const update = useUpdateStatus();
  const [isChecking, setIsChecking] = useState(false);
  const [result, setResult] = useState('');
  /** The failure that a new check has left behind. */
  const [dismissed, setDismissed] = useState<UpdateStatus>();

  const check = async () => {
    setResult('');
    // Remembers the status object itself, not its text, so the same error is shown again when it
    // comes with a new status.
    setDismissed(update);
    setIsChecking(true);
    // A call that rejects is turned into an ordinary error result, so the lines below still run
    // and the button does not stay busy.
    const answer = await window.api.updater
      .check()
      .catch(() => ({ status: 'error', answered: true }) as const);
    setResult(describe(answer));
    setIsChecking(false);
  };
  const error = update === dismissed ? null : update.error;
  return (
    <>
      <Row title="Check for updates" text={stateOf({ ...update, error }) || result || IDLE}>
        <Button
          size="sm"
          busy={isChecking && 'Checking...'}
          disabled={update.downloading}
          onClick={() => void check()}
        >
          Check now
        </Button>
      </Row>
      {update.downloading && <ProgressBar value={update.percent} label="Download of the update" />}
    </>
  );
}

const IDLE = 'Manually check for a newer version';

/**
 * The order matters: an error hides the progress, and a finished download counts for more than a
 * running one. The empty string lets the caller fall back to its other texts.
 */
function stateOf({ error, downloaded, downloading, percent, bytesPerSecond }: UpdateStatus) {
  if (error) return `Update failed: ${error}`;
  if (downloaded) return 'Update ready — it is installed when you quit';
  if (downloading) return `Downloading... ${percent.toFixed(1)}% (${speed(bytesPerSecond)})`;
  return '';
}

function describe(result: UpdateCheckResult): string {
  switch (result.status) {
    case 'available':
      return `v${result.version} available — it is downloaded by itself`;
    case 'up-to-date':
      return 'You are on the latest version';
    case 'dev-mode':
      return 'Only works in packaged builds (not dev mode)';
    case 'off':
      return 'This copy of Tindral gets no updates by itself';
    case 'error':
      return result.answered
        ? 'The check did not work. Please try again later.'
        : 'Could not reach update server';
  }
}

const KB = 1024;

/**
 * Steps are of 1024 and the limits are exclusive: 1024 gives '1024 B/s', 2048 gives '2 KB/s' and
 * 1572864 gives '1.5 MB/s'.
 */
function speed(bytes: number): string {
  if (bytes > KB * KB) return `${(bytes / KB / KB).toFixed(1)} MB/s`;
  return bytes > KB ? `${(bytes / KB).toFixed(0)} KB/s` : `${bytes.toFixed(0)} B/s`;
}
