import { tindralBird } from '../../app/brand';
import { Pills, STARTERS, useChat, useConnection, withoutPrefix } from '../../chat';
import { Button } from '../../ui';
import styles from './dashboard-card.module.css';

/** What an empty conversation shows: ways to begin, or how to get the connection back. */
export function DashboardCard({ greeting }: { greeting: string }) {
  const { send } = useChat();
  const isConnected = useConnection().status === 'connected';
  return (
    <section className={styles.card}>
      <img src={tindralBird} alt="" />
      {isConnected ? (
        <>
          <h1>{greeting}</h1>
          <p>What would you like to work on?</p>
          <Pills pills={STARTERS} onChoose={({ prompt }) => void send(prompt)} />
        </>
      ) : (
        <ConnectionCard />
      )}
    </section>
  );
}

function ConnectionCard() {
  const { connection } = useChat();
  const { status, error } = useConnection();
  if (status === 'connecting' || status === 'retrying') return <h1>Connecting...</h1>;
  return (
    <>
      <h1>{error ? 'Connection Hiccup' : 'Not Connected'}</h1>
      {error && (
        <>
          <p>{withoutPrefix(error)}</p>
          <p>Give it a moment and try again — usually sorts itself out.</p>
        </>
      )}
      <Button variant="primary" onClick={() => void connection.connect()}>
        {error ? 'Try Again' : 'Connect Now'}
      </Button>
    </>
  );
}
