import type { WireAttachment } from '../../../bridge/agent';
import { fieldsOf } from '../../../bridge/shared/json';
import { getMediaDir } from '../media/media-store';
import { describeFiles } from '../media/outgoing-files';
import { GatewayConnection } from './gateway-connection';
import { GatewayEvents } from './gateway-events';
import type { GatewayEventFrame } from './gateway-frames';
import { GATEWAY_PORT } from './gateway-process';

/** The application's line to the agent: sends its messages, emits what it says and does. */
export class GatewayClient extends GatewayConnection {
  private readonly events = new GatewayEvents(this);

  /** Runs that the gateway has not confirmed yet, and who waits for that. */
  private readonly unconfirmed = new Map<unknown, () => void>();

  constructor(
    gatewayUrl: string,
    private readonly mediaDir = getMediaDir,
  ) {
    super(gatewayUrl);
  }

  /** A tool that shows only in the gateway's log. */
  noteToolStart(runId: string, tool: string, toolCallId: string): void {
    this.events.noteToolStart(runId, tool, toolCallId);
  }

  protected override handleEvent(frame: GatewayEventFrame): void {
    this.unconfirmed.get(fieldsOf(frame.payload).runId)?.();
    this.events.handle(frame);
  }

  /**
   * Hands a message to the agent and resolves with its run's id once the gateway has it, which the
   * run's first event proves as well. Whoever needs the id before that makes it with `generateRunId`.
   */
  async sendMessage(
    text: string,
    sessionKey = 'main',
    attachments: WireAttachment[] = [],
    runId = this.generateRunId(),
  ): Promise<{ runId: string }> {
    const images = attachments.filter(({ mimeType }) => mimeType.startsWith('image/'));
    const files = attachments.filter((attachment) => !images.includes(attachment));
    const heard = new Promise<void>((resolve) => this.unconfirmed.set(runId, resolve));
    const sent = this.callGatewayMethod('chat.send', {
      message: text + describeFiles(files, this.mediaDir()),
      sessionKey,
      idempotencyKey: runId,
      ...(images.length > 0 && { attachments: images }),
    });
    await Promise.race([sent, heard]).finally(() => this.unconfirmed.delete(runId));
    return { runId };
  }

  generateRunId(): string {
    return `desktop-${Date.now()}-${Math.random().toString(36).slice(2)}`;
  }
}

let client: GatewayClient | undefined;

export function getGatewayClient(): GatewayClient {
  client ??= new GatewayClient(`ws://127.0.0.1:${GATEWAY_PORT}`);
  return client;
}
