/*
 * Shows one line about the agent's work, chosen from two things: whether the agent is working, and
 * what the last two messages say of its browser. While it works, the line can name the site and
 * offer to take the browser over. Once it rests, the line remains only if the user has taken the
 * browser, and then offers to give it back. Both changes of hands are tied to fixed message texts,
 * so the state is read from the conversation and not stored here.
 */
import { Button, LiveDot } from '../../../ui';
import { useChat, useIsWorking, useMessage, useMessageIds } from '../../core';
import { GIVES_BACK, TAKES_OVER, useTakeOver } from '../browser/use-take-over';
import { categorize } from '../transcript/categorize';
import styles from './working-strip.module.css';

/** Says that the agent is at work, and where; how to stop it, or to do a part oneself. */
export function WorkingStrip() {
  const isWorking = useIsWorking();
  const browser = useAgentBrowser();
  // A browser that was taken counts only once the agent rests; until then the general line stands,
  // without the offer to take over.
  if (!isWorking) return browser?.isTaken ? <Taken /> : null;
  return (
    <div className={styles.working}>
      <LiveDot />
      Agent is working...
      {browser && !browser.isTaken && <InBrowser host={browser.host} />}
      <span className={styles.hint}>Esc to stop</span>
    </div>
  );
}

function InBrowser({ host }: { host: string | undefined }) {
  // After a failure the message replaces the place and is announced as an alert, while the button
  // stays for another try.
  const { state, takeOver } = useTakeOver();
  return (
    <>
      <span className={styles.place} role={state === 'failed' ? 'alert' : undefined}>
        {state === 'failed' ? 'The browser could not be shown.' : placeOf(host)}
      </span>
      <Button
        size="sm"
        variant="link"
        busy={state === 'opening' && 'Opening...'}
        onClick={() => void takeOver()}
      >
        Take over
      </Button>
    </>
  );
}

const placeOf = (host: string | undefined) => (host ? `on ${host}` : 'in its browser');

function Taken() {
  // Giving back is an ordinary chat message. Once it is the last one, the latest message is no
  // longer the agent's, useAgentBrowser returns undefined and this line goes away.
  const { send } = useChat();
  return (
    <div className={styles.working}>
      The browser is yours.
      <Button size="sm" variant="link" onClick={() => void send(GIVES_BACK)}>
        Give it back
      </Button>
    </div>
  );
}

/** Where the agent's browser is, while the latest reply works in it or waits for the user to. */
function useAgentBrowser(): { isTaken: boolean; host?: string } | undefined {
  // Expects a request followed by its reply. With a single message, its id lands in before and
  // last stays empty.
  const [before = '', last = ''] = useMessageIds().slice(-2);
  const request = useMessage(before);
  const reply = useMessage(last);
  if (reply?.type !== 'agent') return undefined;
  // Asked before the reply's status, because the browser stays with the user after that reply has
  // ended.
  if (request?.type === 'user' && request.content === TAKES_OVER) return { isTaken: true };
  const calls = reply.toolCalls?.filter(({ tool }) => tool === 'browser') ?? [];
  if (reply.status !== 'progress' || calls.length === 0) return undefined;
  // The last site is the latest one visited; without any, host is undefined and placeOf says "in
  // its browser".
  return { isTaken: false, host: categorize(calls).sites.at(-1)?.hostname };
}
