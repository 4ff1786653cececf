import { useEffect, useState } from 'react';
import { usePassing } from '../app/timers';
import { AUTH_LABELS } from './texts';

const COOLDOWN_SECONDS = 60;
const NOTE_MS = 5000;

export type ResendCode = ReturnType<typeof useResendCode>;

/** Sends the e-mailed code again, once a minute at most. */
export function useResendCode() {
  const [cooldown, setCooldown] = useState(0);
  const [isSent = false, showSent] = usePassing<boolean>(NOTE_MS);

  const isCooling = cooldown > 0;
  useEffect(() => {
    if (!isCooling) return;
    const timer = setInterval(() => setCooldown((left) => Math.max(0, left - 1)), 1000);
    return () => clearInterval(timer);
  }, [isCooling]);

  /** Answers the text of what went wrong, if anything did. */
  const resend = async (email: string): Promise<string | undefined> => {
    showSent(false);
    const answer = await window.api.auth.resendOtp(email);
    if (!answer.success) return answer.error || AUTH_LABELS.RESEND_FAILED;
    showSent(true);
    setCooldown(COOLDOWN_SECONDS);
  };

  return { cooldown, isSent, resend, hideNote: () => showSent(false) };
}
