/*
 * Routes a page's messages to the application. `receive` builds the event; an invoke goes through
 * `answer` to the one handler of its channel and the result goes to `reply`, while a send is
 * emitted to the channel's listeners and gets no answer. Arguments arrive as one encoded array,
 * and results are encoded by the same `codec`.
 */
import type { IpcMain, IpcMainInvokeEvent, WebContents, WebFrameMain } from 'electron';
import { createCodec } from './clone';
import { PlatformObject } from './emitter';
import type { MainMessage, PageMessage } from './page-scripts';
import { strict } from './strict';

type Handler = (event: IpcMainInvokeEvent, ...args: unknown[]) => unknown;

export const codec = createCodec();

class IpcMainStandIn extends PlatformObject {
  private readonly handlers = new Map<string, Handler>();

  constructor() {
    // No list of events is given, since channel names are the application's to choose; the check
    // on listener names is therefore not installed.
    super('ipcMain');
  }

  handle(channel: string, handler: Handler): void {
    if (this.handlers.has(channel))
      throw new Error(`Attempted to register a second handler for '${channel}'`);
    if (typeof handler !== 'function')
      throw new TypeError(`Expected handler to be a function, but found type '${typeof handler}'`);
    this.handlers.set(channel, handler);
  }

  handleOnce(channel: string, handler: Handler): void {
    this.handle(channel, (event, ...args) => {
      // Removed before the call, so a second invoke is refused even while the first still runs.
      this.removeHandler(channel);
      return handler(event, ...args);
    });
  }

  removeHandler(channel: string): void {
    this.handlers.delete(channel);
  }

  async answer(
    { id, channel, args }: Extract<PageMessage, { kind: 'invoke' }>,
    event: IpcMainInvokeEvent,
  ): Promise<MainMessage> {
    // Decoding, the handler and encoding all stand inside, so a result that can't be cloned also
    // becomes an error answer instead of a rejected promise.
    try {
      const handler = this.handlers.get(channel);
      if (!handler) throw new Error(`No handler registered for '${channel}'`);
      const value = await handler(event, ...(codec.decode(args) as unknown[]));
      return { kind: 'answer', id, value: codec.encode(value) };
    } catch (error) {
      console.error(`Error occurred in handler for '${channel}':`, error);
      return { kind: 'answer', id, error: `Error invoking remote method '${channel}': ${error}` };
    }
  }
}

const standIn = new IpcMainStandIn();
export const ipcMain = standIn as unknown as IpcMain;

/** Hands a page's message to the application, and its answer to `reply`. */
export function receive(
  message: Extract<PageMessage, { kind: 'invoke' | 'send' }>,
  sender: WebContents,
  senderFrame: WebFrameMain,
  reply: (answer: MainMessage) => void,
): void {
  const event = strict<IpcMainInvokeEvent>('IpcMainEvent', {
    type: 'frame',
    sender,
    senderFrame,
    ports: [],
    reply: (channel: string, ...args: unknown[]) => sender.send(channel, ...args),
  });
  if (message.kind === 'invoke') void standIn.answer(message, event).then(reply);
  else ipcMain.emit(message.channel, event, ...(codec.decode(message.args) as unknown[]));
}
