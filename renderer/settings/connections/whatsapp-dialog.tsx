import { CircleAlert, CircleCheck, Clock } from 'lucide-react';
import { errorText } from '../../app/friendly-errors';
import { useNow } from '../../app/timers';
import { Button, Dialog, RingSpinner } from '../../ui';
import styles from './dialogs.module.css';
import type { LoginPhase } from './whatsapp-login';

interface Props {
  phase: LoginPhase;
  onRetry: () => void;
  onClose: () => void;
}

/** The code that links a phone, and what becomes of it. */
export function WhatsAppDialog({ phase, onRetry, onClose }: Props) {
  return (
    <Dialog
      open={phase.name !== 'idle'}
      onClose={onClose}
      title="Connect WhatsApp"
      staysOnOutsideClick
    >
      <div className={styles.state} role="status">
        <Phase phase={phase} onRetry={onRetry} />
      </div>
    </Dialog>
  );
}

function Phase({ phase, onRetry }: Omit<Props, 'onClose'>) {
  switch (phase.name) {
    case 'idle':
      return null;
    case 'starting':
      return <RingSpinner text="Generating QR code…" />;
    case 'awaiting-scan':
      return (
        <>
          <div className={styles.code} data-palette="light">
            <img src={phase.qrDataUrl} alt="WhatsApp QR Code" />
          </div>
          <p className={styles.scan}>
            Scan with <b>WhatsApp</b> on your phone
          </p>
          <p>Open WhatsApp → Settings → Linked Devices → Link a Device</p>
          <Countdown end={phase.expiresAt} />
        </>
      );
    case 'qr-expired':
      return (
        <>
          <Clock className={styles.late} aria-hidden />
          <strong>QR Code Expired</strong>
          <p>Generate a new one and scan it within 2 minutes.</p>
          <TryAgain onClick={onRetry} />
        </>
      );
    case 'connected':
      return (
        <>
          <CircleCheck className={styles.good} aria-hidden />
          <strong>WhatsApp Connected!</strong>
        </>
      );
    case 'error':
      return (
        <>
          <CircleAlert className={styles.bad} aria-hidden />
          <p>{errorText(phase.why, 'Something went wrong. Please try again.')}</p>
          <TryAgain onClick={onRetry} />
        </>
      );
  }
}

const TryAgain = ({ onClick }: { onClick: () => void }) => (
  <Button size="sm" variant="primary" onClick={onClick}>
    Try Again
  </Button>
);

function Countdown({ end }: { end: number }) {
  const seconds = Math.ceil((end - useNow(1_000).getTime()) / 1_000);
  return (
    // Read out each second, it would drown everything else.
    <p className={styles.waiting} aria-live="off">
      <RingSpinner size="sm" />
      {seconds > 0 && `Expires in ${seconds}s`}
    </p>
  );
}
