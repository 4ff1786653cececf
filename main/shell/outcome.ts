import type { Outcome } from '../../bridge/results';
import { BackendRefusal } from '../../bridge/shared/backend-refusal';
import { messageOf } from '../../bridge/shared/message-of';

type Failure = Extract<Outcome, { success: false }>;
type Told<Found> = [Found] extends [{ success: boolean }]
  ? Found | Failure
  : Outcome<Found extends object ? Found : unknown>;

/** Answers what came of some work: all that it returns, be it an outcome itself, or why it failed. */
export async function outcomeOf<Found>(
  work: () => Found | Promise<Found>,
  onFailure: (reason: string) => void = () => {},
): Promise<Told<Found>> {
  try {
    return { success: true, ...(await work()) } as Told<Found>;
  } catch (error) {
    onFailure(messageOf(error));
    const status = error instanceof BackendRefusal ? { status: error.status } : {};
    return { success: false, error: messageOf(error), ...status } as Told<Found>;
  }
}
