import { accepted } from '../app/answers';

/** Has the agent do a routine's work now; fails when it doesn't take that on. */
export async function runRoutine(id: string): Promise<void> {
  const { result } = await accepted(window.api.cron.runNow(id));
  if (!result.success) throw new Error(result.error);
}
