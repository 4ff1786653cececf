import { type Codec, createCodec } from './clone';

/** The name of the world that preload scripts run in, apart from the page's own. */
export const isolatedWorld = 'Electron Isolated Context';
/** The function through which that world speaks to this process. */
export const bindingName = '__electronToMain';
/** The function through which this process speaks to that world. */
export const deliverName = '__electronFromMain';

/** Says what a page has for this process. `href` is read where no page script can change it. */
export type PageMessage =
  | { kind: 'invoke'; id: number; channel: string; args: string; href: string }
  | { kind: 'capture'; id: number; sound: boolean; href: string }
  | { kind: 'microphone'; id: number; href: string }
  /** Nobody hears the system's sound any more. */
  | { kind: 'deaf'; href: string }
  | { kind: 'send'; channel: string; args: string; href: string }
  /** The window is dragged by its page; the distances are from where that began. */
  | { kind: 'drag'; x: number; y: number; href: string }
  | { kind: 'open'; url: string; name: string; href: string };

export type MainMessage =
  | { kind: 'event'; channel: string; args: string }
  /** Samples of the system's sound, in base 64. */
  | { kind: 'sound'; samples: string }
  | { kind: 'answer'; id: number; value?: string; error?: string };

/** Runs in the page's own world before its scripts: what the preload exposes appears here. */
export function pageWorldScript(secret: string): string {
  return `(${pageSide})((${connectWorlds})('${secret}', 'page', (${createCodec})()));`;
}

/** Runs in the isolated world, after the script above: Electron's page half and the preload. */
export function isolatedWorldScript(secret: string, preload: string): string {
  return `if (window === window.top) {
  const codec = (${createCodec})();
  const electron = (${preloadSide})(
    (${connectWorlds})('${secret}', 'preload', codec), codec, '${bindingName}', '${deliverName}');
  const require = (name) => {
    if (name === 'electron' || name === 'electron/renderer') return electron;
    throw new Error('module not found: ' + name);
  };
  const module = { exports: {} };
  (function (require, module, exports) {
${preload}
  })(require, module, module.exports);
}`;
}

// The functions below are written into pages as text, so they use nothing outside themselves.

/** The parts of a picture in which something can be seen: a line each. */
export async function visibleParts(png: string) {
  const bytes = Uint8Array.from(atob(png), (character) => character.charCodeAt(0));
  const picture = await createImageBitmap(new Blob([bytes], { type: 'image/png' }));
  const { width, height } = picture;
  const canvas = new OffscreenCanvas(width, height).getContext('2d')!;
  canvas.drawImage(picture, 0, 0);
  const { data } = canvas.getImageData(0, 0, width, height);
  const parts = [];
  for (let y = 0; y < height; y++) {
    const seen = (x: number) => data[(y * width + x) * 4 + 3]! > 127;
    let from = 0;
    let to = width;
    while (from < to && !seen(from)) from++;
    while (from < to && !seen(to - 1)) to--;
    if (from < to) parts.push({ x: from, y, width: to - from, height: 1 });
  }
  return parts;
}

interface Worlds {
  /** Calls what the other world serves under a name; arguments and result are copied. */
  call(name: string, ...args: unknown[]): unknown;
  serve(name: string, handler: (...args: never[]) => unknown): void;
}

/**
 * Joins the two worlds of a page. They share the window as an event target but no object, so values
 * cross as text in events whose names no page script knows. Functions cross as stand-ins that call
 * back, promises as promises.
 */
function connectWorlds(secret: string, side: 'page' | 'preload', codec: Codec): Worlds {
  const other = side === 'page' ? 'preload' : 'page';
  const { addEventListener, dispatchEvent, CustomEvent } = window;
  const served = new Map<string | number, (...args: never[]) => unknown>();
  const settlers = new Map<number, [(value: unknown) => void, (reason: unknown) => void]>();
  // What the page before this one lets go of is still told in this window: no number may come twice.
  let nextId = Math.floor(Math.random() * 2 ** 50);
  let answer = '';

  const post = (kind: string, text: string) =>
    dispatchEvent.call(window, new CustomEvent(`${secret}-${other}-${kind}`, { detail: text }));
  const hear = (kind: string, listener: (text: string) => void) =>
    addEventListener.call(window, `${secret}-${side}-${kind}`, (event) => {
      event.stopImmediatePropagation();
      listener((event as CustomEvent<string>).detail);
    });

  const released = new FinalizationRegistry((id) => post('release', String(id)));

  const extension = {
    encode(value: unknown) {
      const id = ++nextId;
      if (typeof value === 'function') {
        served.set(id, value as () => unknown);
        return { id, kind: 'function' };
      }
      const settle = (ok: boolean) => (result: unknown) => {
        try {
          post('settle', codec.encode([id, ok, result], extension));
        } catch (error) {
          post('settle', codec.encode([id, false, error]));
        }
      };
      (value as Promise<unknown>).then(settle(true), settle(false));
      return { id, kind: 'promise' };
    },
    decode(reference: unknown) {
      const { id, kind } = reference as { id: number; kind: string };
      if (kind === 'promise')
        return new Promise((resolve, reject) => settlers.set(id, [resolve, reject]));
      const standIn = (...args: unknown[]) => call(id, args);
      released.register(standIn, id);
      return standIn;
    },
  };

  function call(target: string | number, args: unknown[]): unknown {
    post('call', codec.encode([target, args], extension));
    const [ok, result] = codec.decode(answer, extension) as [boolean, unknown];
    if (!ok) throw result;
    return result;
  }

  hear('call', (text) => {
    let reply: string;
    try {
      const [target, args] = codec.decode(text, extension) as [string | number, never[]];
      const handler = served.get(target);
      if (!handler) throw new Error('The function is no longer there.');
      reply = codec.encode([true, handler(...args)], extension);
    } catch (error) {
      reply = codec.encode([false, error instanceof Error ? error : new Error(String(error))]);
    }
    post('answer', reply);
  });
  hear('answer', (text) => {
    answer = text;
  });
  hear('release', (id) => served.delete(Number(id)));
  hear('settle', (text) => {
    const [id, ok, result] = codec.decode(text, extension) as [number, boolean, unknown];
    settlers.get(id)?.[ok ? 0 : 1](result);
    settlers.delete(id);
  });

  return {
    call: (name, ...args) => call(name, args),
    serve: (name, handler) => served.set(name, handler),
  };
}

interface Granted {
  granted: boolean;
  sound: boolean;
}

function pageSide(worlds: Worlds): void {
  const freeze = (value: unknown): unknown => {
    if (typeof value !== 'object' || value === null) return value;
    const prototype = Object.getPrototypeOf(value);
    if (prototype !== Object.prototype && !Array.isArray(value)) return value;
    for (const entry of Object.values(value)) freeze(entry);
    return Object.freeze(value);
  };

  worlds.serve('expose', (name: string, api: unknown) => {
    if (Object.hasOwn(window, name))
      throw new Error('Cannot bind an API on top of an existing property on the window object');
    Object.defineProperty(window, name, { value: freeze(api), enumerable: true });
  });

  if (window !== window.top) return;
  // A page never opens windows by itself: it asks, and the application decides.
  window.open = (url = '', name = '') => {
    worlds.call('open', String(url), String(name));
    return null;
  };

  const { mediaDevices } = navigator;
  if (!mediaDevices) return;
  const listen = mediaDevices.getUserMedia.bind(mediaDevices);
  mediaDevices.getUserMedia = async (constraints) => {
    if (!(await worlds.call('microphone')))
      throw new DOMException('Requested device not found', 'NotFoundError');
    return listen(constraints);
  };

  // Nor does it choose what it captures: the application names the source, or none.
  const capture = mediaDevices.getDisplayMedia.bind(mediaDevices);
  mediaDevices.getDisplayMedia = async (options = {}) => {
    const track = options.audio ? systemSound() : undefined;
    const { granted, sound } = (await worlds.call('capture', Boolean(track))) as Granted;
    if (!sound) track?.stop();
    if (!granted) throw new DOMException('Permission denied', 'NotAllowedError');
    const picture = { video: options.video, preferCurrentTab: true } as DisplayMediaStreamOptions;
    const stream = await capture(picture);
    if (track && sound) stream.addTrack(track);
    return stream;
  };

  // Chromium captures the sound of pages only; the system's comes from the application's process.
  const rate = 48_000;
  /** Pieces come when the two processes have time: played this much later, they join without a gap. */
  const delay = 0.4;
  const listeners = new Set<(samples: Int16Array) => void>();
  const systemSound = () => {
    const context = new AudioContext({ sampleRate: rate });
    void context.resume();
    const output = context.createMediaStreamDestination();
    const [track] = output.stream.getAudioTracks();
    let end = 0;
    const listener = (samples: Int16Array) => {
      if (track!.readyState === 'ended') {
        listeners.delete(listener);
        void context.close();
        return;
      }
      const buffer = context.createBuffer(1, samples.length, rate);
      buffer.copyToChannel(
        Float32Array.from(samples, (sample) => sample / 32_768),
        0,
      );
      const piece = context.createBufferSource();
      piece.buffer = buffer;
      piece.connect(output);
      if (end < context.currentTime) end = context.currentTime + delay;
      piece.start(end);
      end += buffer.duration;
    };
    listeners.add(listener);
    return track!;
  };
  worlds.serve('sound', (text: string) => {
    const bytes = Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
    for (const listener of listeners) listener(new Int16Array(bytes.buffer));
    return listeners.size > 0;
  });
}

function preloadSide(worlds: Worlds, codec: Codec, binding: string, deliver: string) {
  type Listener = (event: object, ...args: unknown[]) => void;
  const scope = globalThis as unknown as Record<string, (message: string) => void>;
  const post = scope[binding]!;
  const listeners = new Map<string, Listener[]>();
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  let nextId = 0;

  const tell = (message: object) =>
    post(JSON.stringify({ ...message, href: window.location.href }));

  scope[deliver] = (text) => {
    const message = JSON.parse(text);
    if (message.kind === 'answer') {
      const request = waiting.get(message.id);
      waiting.delete(message.id);
      if (message.error === undefined) request?.resolve(codec.decode(message.value));
      else request?.reject(new Error(message.error));
      return;
    }
    if (message.kind === 'sound') {
      if (!worlds.call('sound', message.samples)) tell({ kind: 'deaf' });
      return;
    }
    const args = codec.decode(message.args) as unknown[];
    const event = { sender: ipcRenderer, ports: [] };
    for (const listener of [...(listeners.get(message.channel) ?? [])]) {
      try {
        listener(event, ...args);
      } catch (error) {
        // One listener's failure is the page's error, and the next listener still hears.
        reportError(error);
      }
    }
  };

  const known = <T extends object>(owner: string, members: T): T =>
    new Proxy(members, {
      get(target, name, receiver) {
        if (typeof name === 'symbol' || name in target || name === 'then' || name === 'toJSON')
          return Reflect.get(target, name, receiver);
        throw new Error(`The Electron stand-in has no ${owner}${name}`);
      },
    });

  const request = (message: object) =>
    new Promise((resolve, reject) => {
      waiting.set(++nextId, { resolve, reject });
      tell({ ...message, id: nextId });
    });

  const ipcRenderer = known('ipcRenderer.', {
    invoke: async (channel: string, ...args: unknown[]) =>
      request({ kind: 'invoke', channel, args: codec.encode(args) }),
    send: (channel: string, ...args: unknown[]) =>
      tell({ kind: 'send', channel, args: codec.encode(args) }),
    on(channel: string, listener: Listener) {
      listeners.set(channel, [...(listeners.get(channel) ?? []), listener]);
      return ipcRenderer;
    },
    once(channel: string, listener: Listener) {
      const once: Listener = (event, ...args) => {
        ipcRenderer.removeListener(channel, once);
        listener(event, ...args);
      };
      return ipcRenderer.on(channel, once);
    },
    removeListener(channel: string, listener: Listener) {
      const rest = [...(listeners.get(channel) ?? [])];
      const at = rest.lastIndexOf(listener);
      if (at >= 0) rest.splice(at, 1);
      listeners.set(channel, rest);
      return ipcRenderer;
    },
    removeAllListeners(channel: string) {
      listeners.delete(channel);
      return ipcRenderer;
    },
  });

  const contextBridge = known('contextBridge.', {
    exposeInMainWorld: (name: string, api: unknown) => void worlds.call('expose', name, api),
  });

  const open = (url: string, name: string) => {
    let absolute = url || 'about:blank';
    try {
      absolute = new URL(url, document.baseURI).href;
    } catch {
      // The application is told what the page asked for, sound or not.
    }
    tell({ kind: 'open', url: absolute, name });
  };
  worlds.serve('open', open);
  worlds.serve('capture', (sound: boolean) => request({ kind: 'capture', sound }));
  worlds.serve('microphone', () => request({ kind: 'microphone' }));
  // Holds a window that its user closes until the application has agreed.
  window.addEventListener('beforeunload', (event) => event.preventDefault());
  const opensWindow = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (!link?.href || event.defaultPrevented || link.hasAttribute('download')) return;
    const asked = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (!asked && !/^(?!_self$|_top$|_parent$)./i.test(link.target)) return;
    if (event.button > 1) return;
    event.preventDefault();
    open(link.href, link.target);
  };
  window.addEventListener('click', opensWindow);
  window.addEventListener('auxclick', opensWindow);

  // Which part of a page moves its window is said in the page's styles.
  const isHandle = (event: MouseEvent) => {
    for (const node of event.composedPath()) {
      if (!(node instanceof Element)) continue;
      const region = getComputedStyle(node).getPropertyValue('app-region');
      if (region === 'drag' || region === 'no-drag') return region === 'drag';
    }
    return false;
  };
  window.addEventListener('mousedown', (start) => {
    if (start.button !== 0 || !isHandle(start)) return;
    const follow = (event: MouseEvent) => {
      if (event.buttons === 0) stop();
      else
        tell({ kind: 'drag', x: event.screenX - start.screenX, y: event.screenY - start.screenY });
    };
    const stop = () => window.removeEventListener('mousemove', follow);
    tell({ kind: 'drag', x: 0, y: 0 });
    window.addEventListener('mousemove', follow);
    window.addEventListener('mouseup', stop, { once: true });
  });

  return known('', { ipcRenderer, contextBridge });
}
