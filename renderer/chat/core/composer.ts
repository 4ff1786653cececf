import type { RunnableSkill } from '../../../bridge/shared/running-skill';
import { isStopIntent } from '../../../bridge/shared/stop-intent';
import { Observable } from '../../app/observable';
import { type StagedAttachment, Staging } from './attachments/staging';
import type { Sound } from './sounds';
import type { ConversationStorage } from './storage/storage';
import type { Clock, Surroundings } from './surroundings';
import type { ConnectionStatus } from './types';

const SEND_GAP_MS = 500;
const SAVE_AFTER_MS = 1_000;
/** Under this name the text in the composer is stored, beside those refused in a conversation. */
const WRITING = '';

interface Deps {
  files: Surroundings['files'];
  clock: Clock;
  storage: ConversationStorage;
  activeConversationId: Observable<string | undefined>;
  connection: Observable<ConnectionStatus>;
  /** The conversations in which the agent is at work. */
  working: Observable<ReadonlySet<string>>;
  playSound(kind: Sound): void;
  send(message: string | RunnableSkill, attachments: readonly StagedAttachment[]): Promise<boolean>;
}

interface Refused {
  text: string;
  attachments: readonly StagedAttachment[];
}

/**
 * The message being written: its text and files. It stays when the user looks elsewhere, and the text
 * until they are back.
 */
export class Composer {
  readonly text: Observable<string>;
  readonly files: Staging;
  /** Skills that were refused, each waiting in its conversation for another try. */
  readonly refusedSkills = new Observable<ReadonlyMap<string, RunnableSkill>>(new Map());
  private lastSend = { conversationId: '', at: 0 };
  /** What could not be sent, for the conversations it was meant for. */
  private readonly refused: Map<string, Refused>;
  private cancelSave: (() => void) | undefined;

  constructor(private readonly deps: Deps) {
    const { files, clock, storage } = deps;
    this.files = new Staging(files, clock);
    const { [WRITING]: text = '', ...refused } = storage.loadDrafts();
    this.text = new Observable(text);
    this.refused = new Map(
      Object.entries(refused).map(([conversationId, text]) => [
        conversationId,
        { text, attachments: [] },
      ]),
    );
  }

  listen(): () => void {
    const ends = [
      this.deps.activeConversationId.subscribe(() => this.takeBack()),
      this.text.subscribe(() => this.saveSoon()),
    ];
    return () => {
      for (const end of ends) end();
    };
  }

  save(): void {
    if (!this.cancelSave) return;
    this.cancelSave();
    this.cancelSave = undefined;
    const refused = [...this.refused].map(([conversationId, { text }]) => [conversationId, text]);
    this.deps.storage.saveDrafts({ ...Object.fromEntries(refused), [WRITING]: this.text.value });
  }

  private saveSoon(): void {
    this.cancelSave ??= this.deps.clock.after(SAVE_AFTER_MS, () => this.save());
  }

  readonly setText = (text: string): void => this.text.set(text);

  /** Puts a proposed text behind what is written already. */
  readonly propose = (text: string): void => this.text.set(joined(this.text.value, text));

  /** Puts an earlier text before what is written, once. */
  readonly takeUp = (text: string): void => {
    const isThere = `${this.text.value}\n\n`.startsWith(`${text}\n\n`);
    if (!isThere) this.text.set(joined(text, this.text.value));
  };

  /** Sends what is written, unless this is not the moment. Answers whether it went off. */
  readonly submit = (): boolean => {
    const text = this.text.value.trim();
    if (!text && this.files.staged.value.length === 0) return false;
    return this.deliver(text);
  };

  /** Runs a skill in place of the text that called it. Picked files wait for the next message. */
  readonly runSkill = (skill: RunnableSkill): boolean => this.deliver(skill);

  /** Runs a refused skill once more. What was written meanwhile stays. */
  readonly retrySkill = (skill: RunnableSkill): boolean => this.deliver(skill, this.text.value);

  private deliver(message: string | RunnableSkill, left = ''): boolean {
    const conversationId = this.deps.activeConversationId.value;
    const now = this.deps.clock.now();
    if (!conversationId || this.deps.connection.value !== 'connected') return false;
    const isText = typeof message === 'string';
    const isWorking = this.deps.working.value.has(conversationId);
    if (isWorking && !(isText && isStopIntent(message))) return false;
    // A second press of the key was meant for the same message.
    const { lastSend } = this;
    if (lastSend.conversationId === conversationId && now - lastSend.at < SEND_GAP_MS) return false;

    this.lastSend = { conversationId, at: now };
    this.forgetSkill(conversationId);
    this.text.set(left);
    this.deps.playSound('send');
    void this.deps.send(message, isText && !isWorking ? this.files.take() : []);
    // What was sent must not stand there again after a crash.
    this.save();
    return true;
  }

  /** Keeps a message that was refused for the conversation it was meant for, wherever it came from. */
  giveBack(
    conversationId: string,
    message: string | RunnableSkill,
    attachments: readonly StagedAttachment[],
  ): void {
    if (typeof message !== 'string') {
      this.refusedSkills.set(new Map(this.refusedSkills.value).set(conversationId, message));
    }
    const text = typeof message === 'string' ? message : '';
    const earlier = this.refused.get(conversationId);
    this.refused.set(conversationId, {
      text: joined(earlier?.text, text),
      attachments: [...(earlier?.attachments ?? []), ...attachments],
    });
    this.saveSoon();
    this.takeBack();
  }

  readonly forgetSkill = (conversationId: string): void => {
    const others = [...this.refusedSkills.value].filter(([id]) => id !== conversationId);
    this.refusedSkills.set(new Map(others));
  };

  /** Puts a refused message into its conversation's composer, before whatever stands there by now. */
  private takeBack(): void {
    const conversationId = this.deps.activeConversationId.value;
    const message = conversationId && this.refused.get(conversationId);
    if (!message) return;
    this.refused.delete(conversationId);
    this.text.set(joined(message.text, this.text.value));
    this.files.giveBack(message.attachments);
  }
}

const joined = (...texts: (string | undefined)[]) => texts.filter(Boolean).join('\n\n');
