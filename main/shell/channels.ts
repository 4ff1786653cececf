import { type IpcMainEvent, type IpcMainInvokeEvent, ipcMain } from 'electron';
import type { BridgeEvents, BridgeRequests, BridgeSends } from '../../bridge';
import { isSamePage } from './page-guards';
import { getMainWindow, getRendererUrl } from './window';

/**
 * Answers a request channel. The arguments and the answer have the types of the bridge table, and a
 * request that doesn't come from our own page's top frame is refused before the handler sees it.
 */
export function handle<Channel extends keyof BridgeRequests>(
  channel: Channel,
  handler: BridgeRequests[Channel],
): void {
  ipcMain.handle(channel, (event, ...args) => {
    if (!isOwnPage(event)) throw new Error(`${channel} refused: not the application's own page`);
    return (handler as (...args: unknown[]) => unknown)(...args);
  });
}

/** Hears a one-way channel; returns the function that stops listening. */
export function listen<Channel extends keyof BridgeSends>(
  channel: Channel,
  listener: (...args: BridgeSends[Channel]) => void,
): () => void {
  const onMessage = (event: IpcMainEvent, ...args: unknown[]) => {
    if (isOwnPage(event)) (listener as (...args: unknown[]) => void)(...args);
  };
  ipcMain.on(channel, onMessage);
  return () => ipcMain.removeListener(channel, onMessage);
}

/** Whether a message comes from our own page, and from its top frame. */
function isOwnPage({ senderFrame }: IpcMainEvent | IpcMainInvokeEvent): boolean {
  return (
    senderFrame !== null &&
    senderFrame.parent === null &&
    isSamePage(senderFrame.url, getRendererUrl())
  );
}

/** Sends an event to the page of the main window of this moment; without one it is dropped. */
export function safeSend<Channel extends keyof BridgeEvents>(
  channel: Channel,
  ...payload: BridgeEvents[Channel] extends void ? [] : [BridgeEvents[Channel]]
): void {
  const window = getMainWindow();
  if (window && !window.isDestroyed()) window.webContents.send(channel, ...payload);
}

export type SafeSend = typeof safeSend;
