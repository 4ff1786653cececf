/*
 * Shows one of three cards in place of the dashboard: a spinner while connecting, the error with a
 * button to retry, or an offer to connect.
 */
import { RadioTower } from 'lucide-react';
import { ConnectButton, isTrying, useConnection, withoutPrefix } from '../../chat';
import { RingSpinner } from '../../ui';
import styles from './connection-card.module.css';

/** Why there is nothing to do yet, and the way to change that. */
export function ConnectionCard() {
  const { status, error } = useConnection();
  // An error goes before the status: while one is set, the card shows it with the retry button
  // even if a new attempt is under way.
  if (!error && isTrying(status)) {
    return (
      <section className={styles.card}>
        <RingSpinner />
        <h1>Connecting...</h1>
        <p>Setting up your assistant</p>
      </section>
    );
  }
  return (
    <section className={styles.card} data-failed={Boolean(error)}>
      <RadioTower aria-hidden />
      <h1>{error ? 'Connection Hiccup' : 'Not Connected'}</h1>
      {error ? (
        <>
          <p>{withoutPrefix(error)}</p>
          <p>Give it a moment and try again — usually sorts itself out.</p>
        </>
      ) : (
        <p>Click below to connect and start using your assistant</p>
      )}
      <ConnectButton variant="primary">{error ? 'Try Again' : 'Connect Now'}</ConnectButton>
    </section>
  );
}
