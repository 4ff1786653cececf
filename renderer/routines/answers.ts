import type { Done } from '../../bridge/results';
import { formatFriendlyError, isTechnicalError } from '../app/friendly-errors';

/** What the main process has refused becomes an error, for the mutation that asked. */
export async function accepted<Answer extends Done>(asked: Promise<Answer>) {
  const answer = await asked;
  if (!answer.success) throw new Error(answer.error);
  return answer as Extract<Answer, { success: true }>;
}

export function inWords({ message }: Error): string {
  return isTechnicalError(message) ? formatFriendlyError(message) : message;
}

/** Has the agent do a routine's work now; fails when it doesn't take that on. */
export async function runRoutine(id: string): Promise<void> {
  const { result } = await accepted(window.api.cron.runNow(id));
  if (!result.success) throw new Error(result.error);
}
