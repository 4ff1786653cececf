import { useQueryClient } from '@tanstack/react-query';
import { useEffect, useRef, useState } from 'react';
import { messageOf } from '../../../bridge/shared/message-of';
import { errorText } from '../../app/friendly-errors';
import type { GoogleService } from './google-accounts';

type ConsentOutcome =
  { kind: 'connected' } | { kind: 'cancelled' } | { kind: 'failed'; error: string };

/** Under which key the accounts of a service are cached. */
export const googleAccountsKey = (service: GoogleService) => ['connections', service] as const;

/**
 * Connects a Google account in the consent window. `outcome` is how the last attempt ended; the lists
 * of connected accounts are up to date by themselves.
 */
export function useGoogleConsent(service: GoogleService) {
  const queries = useQueryClient();
  const [isPending, setIsPending] = useState(false);
  const [outcome, setOutcome] = useState<ConsentOutcome | null>(null);
  const stop = useRef<(() => void) | null>(null);
  useEffect(() => () => stop.current?.(), []);

  /** `upgradeScope` asks Google Calendar for the right to add events. */
  const connect = (options?: { upgradeScope?: boolean }) => {
    if (stop.current) return;
    setIsPending(true);
    setOutcome(null);
    stop.current = startConsent(
      service,
      (ending) => {
        stop.current = null;
        setIsPending(false);
        setOutcome(ending);
        if (ending.kind === 'connected') {
          void queries.invalidateQueries({ queryKey: googleAccountsKey(service) });
        }
      },
      options,
    );
  };
  return { connect, isPending, outcome };
}

/** Calls back once, with the first outcome. Returns how to stop listening for it. */
export function startConsent(
  service: GoogleService,
  onEnd: (outcome: ConsentOutcome) => void,
  options?: { upgradeScope?: boolean },
): () => void {
  const { onOAuthSuccess, onOAuthError, onOAuthCancelled, connect } = window.api[service];
  let isOver = false;
  const stop = () => {
    isOver = true;
    for (const end of ends) end();
  };
  const settle = (outcome: ConsentOutcome) => {
    if (isOver) return;
    stop();
    onEnd(outcome);
  };
  const fail = (error: string) => settle({ kind: 'failed', error: inWords(error) });
  // Before the window opens: its outcome may come first.
  const ends = [
    onOAuthSuccess(() => settle({ kind: 'connected' })),
    onOAuthError(fail),
    onOAuthCancelled(() => settle({ kind: 'cancelled' })),
  ];
  connect(options).then(
    // A window that opened says nothing yet about how it ends.
    (answer) => answer.success || fail(answer.error || 'Failed to open OAuth window'),
    (error) =>
      fail(
        options?.upgradeScope
          ? 'Failed to open upgrade window'
          : messageOf(error) || 'Failed to connect',
      ),
  );
  return stop;
}

/** The codes with which Google and the backend end a consent. */
const REASONS: Record<string, string> = {
  access_denied: 'Google gave no access. Connect again and allow it.',
  oauth_failed: 'The account could not be connected. Please try again.',
  page_unreachable: "Google's page can't be reached. Check your internet and try again.",
};

const inWords = (error: string) => REASONS[error] ?? errorText(error, 'OAuth failed');
