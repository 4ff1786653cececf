/*
 * Keeps one `WebFrameMain` object for each known frame of a page and works out its properties from
 * the `frames` map when they are read. Asking for an unknown id creates its entry with an empty
 * address, which `update` or `moved` can fill in later; once an entry is removed, its object
 * reports itself as detached.
 */
import type { WebFrameMain } from 'electron';
import { strict } from './strict';

interface FrameInfo {
  id: string;
  parentId?: string;
  url: string;
}

/** The main frame exists before Chromium has named it. */
const mainKey = 'main';

/** The frames of one page. Each keeps its object, so that frames can be compared. */
export class Frames {
  private readonly frames = new Map<
    string,
    { url: string; parentId?: string; object: WebFrameMain }
  >();

  constructor(private readonly mainId: () => string | undefined) {}

  get main(): WebFrameMain {
    return this.get(mainKey);
  }

  get(id: string): WebFrameMain {
    return this.entry(id).object;
  }

  /** Learns of a frame's new address. */
  update({ id, parentId, url }: FrameInfo): void {
    Object.assign(this.entry(id), { url, parentId });
  }

  moved(id: string, url: string): void {
    this.entry(id).url = url;
  }

  remove(id: string): void {
    this.frames.delete(id);
  }

  private entry(frameId: string) {
    // Both the placeholder and the id Chromium gives later lead to one entry, so an object handed
    // out early stays the main frame.
    const id = frameId === this.mainId() ? mainKey : frameId;
    let entry = this.frames.get(id);
    if (!entry) {
      entry = { url: '', object: this.make(id) };
      this.frames.set(id, entry);
    }
    return entry;
  }

  private make(id: string): WebFrameMain {
    // Inside the getters `this` is the object being defined, not the `Frames`.
    const frames = this;
    return strict<WebFrameMain>('WebFrameMain', {
      get url() {
        return frames.frames.get(id)?.url ?? '';
      },
      get origin() {
        return originOf(frames.frames.get(id)?.url ?? '');
      },
      get parent() {
        const parentId = frames.frames.get(id)?.parentId;
        return parentId ? frames.get(parentId) : null;
      },
      get top() {
        return frames.main;
      },
      get detached() {
        return !frames.frames.has(id);
      },
      isDestroyed: () => !frames.frames.has(id),
    });
  }
}

export function originOf(url: string): string {
  if (!URL.canParse(url)) return '';
  const { origin, protocol } = new URL(url);
  // `URL` gives the text `null` as a file's origin.
  return protocol === 'file:' ? 'file://' : origin;
}
