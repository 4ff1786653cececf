/*
 * Shows reply buttons chosen by `suggestionsFor` from the last message, and sends the chosen
 * pill's prompt, not its label. Nothing is shown while the agent works or the connection is
 * missing.
 */
import { PillButtons } from '../../../ui';
import { useChat, useConnection, useIsWorking, useMessage, useMessageIds } from '../../core';
import styles from './suggestion-pills.module.css';
import { type SuggestionPill, suggestionsFor } from './suggestions';

/** Answers to the agent's last message, one click each. */
export function SuggestionPills({ onSent }: { onSent?: () => void }) {
  const { send } = useChat();
  const isConnected = useConnection().status === 'connected';
  const isWorking = useIsWorking();
  // Read before the early return, because hooks must run in the same order on every render.
  const last = useMessage(useMessageIds().at(-1) ?? '');
  if (!isConnected || isWorking) return null;
  const choose = ({ prompt }: SuggestionPill) => {
    // Sending isn't awaited: `onSent` runs right after the call, before its outcome is known.
    void send(prompt);
    onSent?.();
  };
  return <Pills pills={suggestionsFor(last)} onChoose={choose} />;
}

interface PillsProps {
  pills: readonly SuggestionPill[];
  onChoose: (pill: SuggestionPill) => void;
}

function Pills({ pills, onChoose }: PillsProps) {
  // Avoids an empty group that would still carry the label "Suggestions".
  if (pills.length === 0) return null;
  return (
    <PillButtons label="Suggestions" className={styles.pills}>
      {pills.map((pill) => (
        <button key={pill.label} type="button" title={pill.prompt} onClick={() => onChoose(pill)}>
          {pill.label}
        </button>
      ))}
    </PillButtons>
  );
}
