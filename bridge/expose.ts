import type { IpcRenderer } from 'electron';
import type { Api, Member, Table } from './define';

type Ipc = Pick<IpcRenderer, 'invoke' | 'send' | 'on' | 'removeListener'>;

/** Builds the object a page sees from its table: one small function for each member. */
export function buildApi<T extends Table>(table: T, ipc: Ipc): Api<T> {
  return Object.fromEntries(
    Object.entries(table).map(([name, entry]) => [
      name,
      isMember(entry) ? buildMember(entry, ipc) : buildApi(entry, ipc),
    ]),
  ) as Api<T>;
}

function isMember(entry: Member | Table): entry is Member {
  return typeof entry.kind === 'string';
}

function buildMember(member: Member, ipc: Ipc) {
  const { channel } = member;
  switch (member.kind) {
    case 'request':
      return (...args: unknown[]) =>
        ipc.invoke(channel, ...(member.pack ? member.pack(...args) : args));
    case 'send':
      return (...args: unknown[]) => ipc.send(channel, ...args);
    case 'listener':
      return (callback: (...payload: unknown[]) => void) => {
        // The page keeps the function returned here, and may keep it in what `callback` belongs to. Such
        // a ring through both worlds is never collected, so the callback is let go of by hand.
        let heard: typeof callback | undefined = callback;
        const handler = (_event: unknown, payload: unknown) =>
          member.payload ? heard?.(payload) : heard?.();
        ipc.on(channel, handler);
        return () => {
          ipc.removeListener(channel, handler);
          heard = undefined;
        };
      };
  }
}
