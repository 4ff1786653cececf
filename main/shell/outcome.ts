import type { Outcome } from '../../bridge/results';
import { BackendRefusal } from '../../bridge/shared/backend-refusal';
import { messageOf } from '../../bridge/shared/message-of';

type Told<Fields> = Outcome<Fields extends object ? Fields : unknown>;

/** Answers what came of some work: all that it returns, or why it failed. */
export async function outcomeOf<Fields>(
  work: () => Fields | Promise<Fields>,
  onFailure: (reason: string) => void = () => {},
): Promise<Told<Fields>> {
  try {
    return { success: true, ...(await work()) } as Told<Fields>;
  } catch (error) {
    onFailure(messageOf(error));
    const status = error instanceof BackendRefusal ? { status: error.status } : {};
    return { success: false, error: messageOf(error), ...status };
  }
}
