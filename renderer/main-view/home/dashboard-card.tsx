/*
 * Shows a greeting with starter prompts while connected, and a card about the connection
 * otherwise. Choosing a starter sends its prompt at once, without a stop in the composer. The
 * connection card tells apart an attempt under way, an error and a plain lack of connection; the
 * last two come with a button.
 */
import { tindralBird } from '../../app/brand';
import {
  ConnectButton,
  isTrying,
  Pills,
  STARTERS,
  useChat,
  useConnection,
  withoutPrefix,
} from '../../chat';
import styles from './dashboard-card.module.css';

/** What an empty conversation shows: ways to begin, or how to get the connection back. */
export function DashboardCard({ greeting }: { greeting: string }) {
  const { send } = useChat();
  const isConnected = useConnection().status === 'connected';
  return (
    <section className={styles.card} data-demo-tour={isConnected ? 'dashboard-home' : undefined}>
      <img src={tindralBird} alt="" />
      {isConnected ? (
        <>
          <h1>{greeting}</h1>
          <p>What would you like to work on?</p>
          <div data-demo-tour="dashboard-quick-actions">
            <Pills pills={STARTERS} onChoose={({ prompt }) => void send(prompt)} />
          </div>
        </>
      ) : (
        <ConnectionCard />
      )}
    </section>
  );
}

function ConnectionCard() {
  const { status, error } = useConnection();
  // An error outranks an attempt under way: if both are there, its text and the button stay
  // instead of "Connecting...".
  if (!error && isTrying(status)) return <h1>Connecting...</h1>;
  return (
    <>
      <h1>{error ? 'Connection Hiccup' : 'Not Connected'}</h1>
      {error && (
        <>
          <p>{withoutPrefix(error)}</p>
          <p>Give it a moment and try again — usually sorts itself out.</p>
        </>
      )}
      <ConnectButton variant="primary">{error ? 'Try Again' : 'Connect Now'}</ConnectButton>
    </>
  );
}
