/*
 * Offers three accounts to connect, each on a card with its own status, error and button.
 * useAccountConnections gathers the state, and ConnectAccounts only draws what it is given, so the
 * hook can live in a parent that outlasts this step. LinkedIn goes through a dialog, Gmail and
 * Calendar through Google's consent; both are brought into the same Connection shape, so that Card
 * needn't know the difference.
 */
import { Check, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import { LinkedInDialog, useConnectedServices, useGoogleConsent } from '../../settings';
import { type Brand, BrandMark, Button } from '../../ui';
import styles from './connect-accounts.module.css';
import { StepHeading } from './step';

type ChannelId = 'linkedin' | 'gmail' | 'calendar';

/**
 * The channelId finds the connection, while brand picks the logo; they are separate because they
 * can differ, as with 'calendar' and 'google-calendar'.
 */
interface Stage {
  channelId: ChannelId;
  brand: Brand;
  name: string;
  headline: string;
  description: string;
  valueNudge: string;
}

/**
 * The order here is the order on the page and gives the numbers: the card at index 0 reads "Step
 * 1".
 */
const CONNECT_JOURNEY: readonly Stage[] = [
  {
    channelId: 'linkedin',
    brand: 'linkedin',
    name: 'LinkedIn',
    headline: 'Find your ideal customers',
    description:
      'Tindral searches LinkedIn to surface the exact people you want to reach — by role, company, industry, and more.',
    valueNudge: 'Nothing is posted or sent in your name unless you ask for it.',
  },
  {
    channelId: 'gmail',
    brand: 'gmail',
    name: 'Gmail',
    headline: 'Run outreach that converts',
    description:
      'Launch personalized email campaigns at scale. Tindral drafts and sends them — so you close more deals.',
    valueNudge: 'Emails go out only when you ask for it.',
  },
  {
    channelId: 'calendar',
    brand: 'google-calendar',
    name: 'Calendar',
    headline: 'Book meetings on autopilot',
    description:
      'When prospects reply, ask Tindral to check your calendar and suggest times — no back-and-forth needed.',
    valueNudge: 'We only read your calendar. No events created without you.',
  },
];

/**
 * A failed attempt has no status of its own: it is 'idle' again, with error set, so the button
 * offers another try beneath the message.
 */
interface Connection {
  status: 'idle' | 'connecting' | 'connected';
  error?: string;
  connect: () => void;
}

/**
 * Taken from the hook's return value, so the prop of ConnectAccounts follows any change made
 * there.
 */
type AccountConnections = ReturnType<typeof useAccountConnections>;

export function useAccountConnections() {
  const isConnected = useConnectedServices();
  const gmail = useConsent('gmail', isConnected.gmail);
  const calendar = useConsent('calendar', isConnected.calendar);
  // Set when the dialog reports success and not reset here. Either this or the list of connected
  // services is enough for 'connected', so the card needn't wait for the list to catch up.
  const [isLinked, setIsLinked] = useState(false);
  const [isDialogOpen, setIsDialogOpen] = useState(false);
  // LinkedIn never shows 'connecting', as its button merely opens the dialog, where the rest takes
  // place.
  const linkedin: Connection = {
    status: isLinked || isConnected.linkedin ? 'connected' : 'idle',
    connect: () => setIsDialogOpen(true),
  };
  return {
    channels: { linkedin, gmail, calendar },
    dialog: {
      open: isDialogOpen,
      onClose: () => setIsDialogOpen(false),
      onConnected: () => setIsLinked(true),
    },
  };
}

/**
 * The default covers a service whose state is still undefined. A pending consent outranks a known
 * account: with hasAccount true and isPending true the status is 'connecting', and it falls back
 * to 'connected' once the consent is no longer pending.
 */
function useConsent(service: 'gmail' | 'calendar', hasAccount = false): Connection {
  const { connect, isPending, outcome } = useGoogleConsent(service);
  const isConnected = hasAccount || outcome?.kind === 'connected';
  return {
    status: isPending ? 'connecting' : isConnected ? 'connected' : 'idle',
    ...(outcome?.kind === 'failed' && { error: outcome.error }),
    // Wrapped because Card hands this to onClick, and the click event would otherwise arrive as an
    // argument of the consent's connect.
    connect: () => connect(),
  };
}

/** What each account is good for, and the way to connect it. All of it can wait. */
export function ConnectAccounts({ connections }: { connections: AccountConnections }) {
  const { channels, dialog } = connections;
  // Counts finished connections only, so one that is 'connecting' adds nothing. At 0 the status
  // line is empty, but its span remains.
  const count = Object.values(channels).filter(({ status }) => status === 'connected').length;
  return (
    <>
      <StepHeading title="Power up your workflow">
        Connect once — Tindral handles the rest.
      </StepHeading>
      <ol className={styles.list}>
        {CONNECT_JOURNEY.map((stage, index) => (
          <Card
            key={stage.channelId}
            stage={stage}
            step={`Step ${index + 1}`}
            connection={channels[stage.channelId]}
          />
        ))}
      </ol>
      <p className={styles.foot}>
        {/* Stays in the page: only what is there already is read out when it changes. */}
        <span role="status">{count > 0 && `${count} connected`}</span>
        No pressure — you can connect these anytime from Settings.
      </p>
      <LinkedInDialog {...dialog} />
    </>
  );
}

/**
 * Once connected, the button loses its onClick as well as its place in the tab order, since
 * aria-disabled alone tells assistive technology about the state but stops no click.
 */
function Card(props: { stage: Stage; step: string; connection: Connection }) {
  const { brand, name, headline, description, valueNudge } = props.stage;
  const { status, error, connect } = props.connection;
  const isConnected = status === 'connected';
  return (
    <li className={styles.card} data-status={status}>
      <span className={styles.mark}>
        <BrandMark brand={brand} size={20} />
      </span>
      <div>
        <small>{props.step}</small>
        <h2>{headline}</h2>
      </div>
      <div className={styles.text}>
        <p>{description}</p>
        <p className={styles.nudge}>
          <ShieldCheck size={14} aria-hidden />
          {valueNudge}
        </p>
        {error && (
          <p className={styles.error} role="alert">
            {error}
          </p>
        )}
      </div>
      {/* One button through it all: another element would lose the keyboard's place. */}
      <Button
        size="sm"
        variant={isConnected ? 'ghost' : 'secondary'}
        className={isConnected ? styles.connected : ''}
        busy={status === 'connecting' && 'Connecting...'}
        aria-disabled={isConnected}
        tabIndex={isConnected ? -1 : undefined}
        onClick={isConnected ? undefined : connect}
      >
        {isConnected ? (
          <>
            <Check size={15} aria-hidden />
            Connected
          </>
        ) : (
          `Connect ${name}`
        )}
      </Button>
    </li>
  );
}
