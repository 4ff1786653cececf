/*
 * Watches the gateway's output for a QR code drawn in block characters and holds the latest until
 * the connection stands or the user dismisses it.
 */
import { useEffect, useState } from 'react';
import { Button } from '../../ui';
import { useConnection } from '../core';
import styles from './qr-card.module.css';

const QR_CHARACTERS = /[█▀▄▌▐░▒▓■□▪▫]/;

/** The code that the gateway prints when a phone is to be linked. */
export function useQrCode() {
  const [qrCode, setQrCode] = useState<string>();
  const isConnected = useConnection().status === 'connected';
  // One such character is enough, and the whole text replaces the code before it. What
  // onGatewayOutput returns serves as the effect's cleanup.
  useEffect(
    () => window.api.onGatewayOutput((text) => QR_CHARACTERS.test(text) && setQrCode(text)),
    [],
  );
  useEffect(() => {
    if (isConnected) setQrCode(undefined);
  }, [isConnected]);
  return { qrCode, dismissQrCode: () => setQrCode(undefined) };
}

export function QrCard({ code, onDismiss }: { code: string; onDismiss: () => void }) {
  return (
    <section className={styles.card}>
      <h2>Scan to Connect</h2>
      <pre>{code}</pre>
      <p>Scan this QR code with your phone to authenticate</p>
      <Button size="sm" onClick={onDismiss}>
        Dismiss
      </Button>
    </section>
  );
}
