import type { JobEnd } from '../../../bridge/agent';
import type { SafeSend } from '../../shell/channels';
import type { ProgressSignal } from './progress-signals';

/** Progress that nobody can follow: it is known only as long as the agent's run tells of it. */
export class ToldProgress {
  /** By conversation and kind, the latest word that was not the last. */
  private readonly open = new Map<string, ProgressSignal>();

  constructor(private readonly send: SafeSend) {}

  note(signal: ProgressSignal): void {
    const { channel, payload } = signal;
    if (payload.ended) this.open.delete(keyOf(signal));
    else this.open.set(keyOf(signal), signal);
    this.send(channel, payload);
  }

  /** Gives what is still open a last word, of one conversation or of all. */
  end(how: JobEnd, conversationId?: string, channel?: ProgressSignal['channel']): void {
    for (const signal of this.open.values()) {
      if (conversationId && signal.payload.sessionKey !== conversationId) continue;
      if (channel && signal.channel !== channel) continue;
      const payload = { ...signal.payload, status: how, ended: how };
      this.note({ ...signal, payload } as ProgressSignal);
    }
  }

  /** It has become a job that is followed. */
  drop(conversationId: string, channel: ProgressSignal['channel']): void {
    this.open.delete(`${conversationId} ${channel}`);
  }
}

const keyOf = ({ channel, payload }: ProgressSignal) => `${payload.sessionKey} ${channel}`;
