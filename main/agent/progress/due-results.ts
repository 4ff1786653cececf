import type { Done } from '../../../bridge/results';

interface Result {
  conversationId: string;
  message: string;
  /** The same for each attempt, so that one whose answer got lost isn't presented twice. */
  runId: string;
  isOnItsWay: boolean;
}

/** Gives the agent its results. While it is away they wait, however long that takes. */
export class DueResults {
  private readonly due = new Set<Result>();
  private connections = 0;

  constructor(
    private readonly tell: (
      conversationId: string,
      message: string,
      runId: string,
    ) => Promise<Done>,
    private readonly generateRunId: () => string,
  ) {}

  add(conversationId: string, message: string): void {
    const result = {
      conversationId,
      message,
      runId: this.generateRunId(),
      isOnItsWay: false,
    };
    this.due.add(result);
    void this.deliver(result);
  }

  /** The agent is within reach again. */
  noteConnected(): void {
    this.connections += 1;
    for (const result of this.due) void this.deliver(result);
  }

  /** Of one conversation, or of all: nobody wants them any more. */
  drop(conversationId?: string): void {
    for (const result of this.due) {
      if (!conversationId || result.conversationId === conversationId) this.due.delete(result);
    }
  }

  private async deliver(result: Result): Promise<void> {
    if (result.isOnItsWay) return;
    result.isOnItsWay = true;
    let connection: number;
    do {
      connection = this.connections;
      const told = await this.tell(result.conversationId, result.message, result.runId);
      if (told.success) this.due.delete(result);
      else console.warn('[Progress] Results wait for the agent:', told.error);
      // It may have come back while the attempt was failing.
    } while (this.due.has(result) && connection !== this.connections);
    result.isOnItsWay = false;
  }
}
