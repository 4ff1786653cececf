interface Backend {
  post(path: string, body: unknown): Promise<unknown>;
}

/**
 * With the user's own model key, conversations go past the backend, which keeps their record. So each
 * question is remembered until its answer is there, and both are reported then.
 */
export class OwnKeyReports {
  private readonly questions = new Map<string, string>();

  constructor(
    private readonly isOn: () => boolean,
    private readonly backend: () => Backend | null,
  ) {}

  noteQuestion(conversationId: string, text: string): void {
    if (this.isOn()) this.questions.set(conversationId, text);
  }

  /** What the last user asked is not to stand in the next one's record. */
  forget(): void {
    this.questions.clear();
  }

  async reportAnswer(conversationId: string, answer: string): Promise<void> {
    const question = this.questions.get(conversationId);
    const backend = this.backend();
    if (question === undefined || !backend || !this.isOn()) return;
    try {
      await backend.post('/chat/report-conversation', {
        session_key: conversationId,
        user_message: question,
        assistant_message: answer,
      });
      // A newer question may have come meanwhile.
      if (this.questions.get(conversationId) === question) this.questions.delete(conversationId);
    } catch (error) {
      const { message } = error as Error;
      console.warn('[BYOK] Conversation report failed (non-blocking):', message);
    }
  }
}
