import type { RunnableSkill } from '../../../bridge/running-skill';
import { isStopIntent } from '../../../bridge/stop-intent';
import type { Chat } from './chat';
import { Observable } from './observable';

const SEND_GAP_MS = 500;

/** The text being written. It stays when the user looks at another conversation. */
export class Composer {
  readonly text = new Observable('');
  private lastSend = { taskId: '', at: 0 };
  /** Texts that could not be sent, for the conversations they were meant for. */
  private readonly refused = new Map<string, string>();

  constructor(private readonly chat: Chat) {}

  listen(): () => void {
    return this.chat.conversations.activeTaskId.subscribe(() => this.takeBack());
  }

  readonly setText = (text: string): void => this.text.set(text);

  /** Sends what is written, unless this is not the moment. Answers whether it went off. */
  readonly submit = (): boolean => this.deliver(this.text.value.trim());

  /** Runs a skill in place of the text that called it. */
  readonly runSkill = (skill: RunnableSkill): boolean => this.deliver(skill);

  private deliver(message: string | RunnableSkill): boolean {
    const taskId = this.chat.conversations.activeTaskId.value;
    const now = this.chat.surroundings.clock.now();
    if (!message || !taskId || this.chat.connection.status.value !== 'connected') return false;
    const isStop = typeof message === 'string' && isStopIntent(message);
    if (this.chat.activity.working.value.has(taskId) && !isStop) return false;
    // A second press of the key was meant for the same message.
    const { lastSend } = this;
    if (lastSend.taskId === taskId && now - lastSend.at < SEND_GAP_MS) return false;

    this.lastSend = { taskId, at: now };
    this.text.set('');
    void this.chat.send(message);
    return true;
  }

  /** Keeps a text that was refused for the conversation it was meant for, wherever it came from. */
  giveBack(taskId: string, text: string): void {
    this.refused.set(taskId, [this.refused.get(taskId), text].filter(Boolean).join('\n\n'));
    this.takeBack();
  }

  /** Puts a refused text into its conversation's composer, before whatever stands there by now. */
  private takeBack(): void {
    const taskId = this.chat.conversations.activeTaskId.value;
    const text = taskId && this.refused.get(taskId);
    if (!text) return;
    this.refused.delete(taskId);
    this.text.set([text, this.text.value].filter(Boolean).join('\n\n'));
  }
}
