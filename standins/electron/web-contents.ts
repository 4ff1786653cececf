/*
 * Stands for one page in the main process and drives it over the DevTools protocol. Once the page
 * is attached, `adopt` installs the scripts, the binding and the request patterns, and `command`
 * holds other commands back until that is done. Chromium's events come in through `hear`, which
 * keeps track of the isolated worlds and leaves navigation to `Loading`. Messages from the
 * preload's world arrive through the binding and are sorted by `receive`. Answers, events and
 * sound go back through `deliver`, into the newest isolated world of the main frame.
 */
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type {
  HandlerDetails,
  Point,
  Session,
  WebContents,
  WindowOpenHandlerResponse,
} from 'electron';
import type { Page } from './browser';
import { PlatformObject } from './emitter';
import { Frames } from './frames';
import { codec, receive } from './ipc-main';
import { Loading } from './loading';
import {
  bindingName,
  deliverName,
  isolatedWorld,
  isolatedWorldScript,
  type MainMessage,
  type PageMessage,
  pageWorldScript,
} from './page-scripts';
import { answerRequest, interception, type PausedRequest } from './requests';
import { refreshPointer } from './screen';
import { applyPermissions, askForCapture, sessionOf } from './session';
import { hasMicrophone, hasSystemSound, hearSystem } from './sound';

const events = [
  'will-navigate',
  'will-redirect',
  'will-frame-navigate',
  'did-navigate',
  'did-navigate-in-page',
  'did-frame-navigate',
  'did-start-loading',
  'did-stop-loading',
  'did-finish-load',
  'did-fail-load',
  'dom-ready',
  'render-process-gone',
  'preload-error',
  'destroyed',
] as const;

type OpenHandler = (details: HandlerDetails) => WindowOpenHandlerResponse;

/**
 * Counts up for the life of the process, so the first page gets 1 and no number is used again.
 */
let lastId = 0;

export class WebContentsStandIn extends PlatformObject {
  readonly id = ++lastId;
  /** Asked when the user closes the window. */
  mayClose: () => boolean = () => true;
  /** Told how far the user has dragged the window by its page. */
  onDrag: (distance: Point) => void = () => {};
  readonly session: Session;
  /**
   * Asked through a function, as the page is attached only after construction; until then there is
   * no id.
   */
  readonly frames = new Frames(() => this.page?.targetId);
  private readonly loading: Loading;
  /**
   * Twelve random bytes as 24 hex digits, new for each object. The scripts of both worlds get the
   * same one.
   */
  private readonly secret = randomBytes(12).toString('hex');
  private page: Page | undefined;
  private destroyed = false;
  private openHandler: OpenHandler | undefined;
  /**
   * Does nothing while no sound plays, so it can be called at any time.
   */
  private stopSound = () => {};
  /** The isolated worlds of this page's frames, by Chromium's number. */
  private worlds = new Map<number, string>();

  /** There once a page has everything that its first document must find. */
  private readonly prepared: Promise<Page>;

  constructor(
    attached: Promise<Page>,
    private readonly preload: string | undefined,
    partition: string | undefined,
  ) {
    super('webContents', events);
    this.session = sessionOf(partition);
    // The function is needed because `prepared` isn't set yet: `command` reads it only when it is
    // called.
    this.loading = new Loading(this as unknown as WebContents, this.frames, (method, params) =>
      this.command(method, params),
    );
    this.prepared = attached.then((page) => this.adopt(page));
  }

  get mainFrame() {
    return this.frames.main;
  }

  getURL(): string {
    return this.mainFrame.url;
  }

  isDestroyed(): boolean {
    return this.destroyed;
  }

  isLoading(): boolean {
    return this.loading.busy;
  }

  loadURL(url: string): Promise<void> {
    return this.loading.load(url);
  }

  reload(): void {
    this.loading.reload();
  }

  send(channel: string, ...args: unknown[]): void {
    // Copied now: the caller may change its values before the page is there.
    this.deliver({ kind: 'event', channel, args: codec.encode(args) });
  }

  setWindowOpenHandler(handler: OpenHandler): void {
    this.openHandler = handler;
  }

  /** Pages run on here whether one sees them or not. */
  setBackgroundThrottling(_allowed: boolean): void {}

  async executeJavaScript(code: string, userGesture = false): Promise<unknown> {
    const options = { awaitPromise: true, returnByValue: true, userGesture };
    const { result, exceptionDetails } = await this.command<{
      result: { value: unknown };
      exceptionDetails?: { exception?: { description?: string }; text: string };
    }>('Runtime.evaluate', { expression: code, ...options });
    // An error in the page doesn't fail the command but comes inside its answer, so it has to be
    // thrown here.
    if (exceptionDetails)
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  /** Awaits what an expression promises; files come as their paths, which pages never learn. */
  async evaluateAnswer(expression: string): Promise<unknown> {
    // Not by value, unlike `executeJavaScript`: an object must come as a handle, through which its
    // files can be asked for.
    const options = { awaitPromise: true, userGesture: true };
    type Remote = { result: { value?: unknown; objectId?: string } };
    const { result } = await this.command<Remote>('Runtime.evaluate', { expression, ...options });
    // Plain values such as strings and numbers have no handle and are the answer already.
    if (!result.objectId) return result.value;
    const { result: entries } = await this.command<{
      result: { name: string; value?: { objectId?: string } }[];
    }>('Runtime.getProperties', { objectId: result.objectId, ownProperties: true });
    // Keeps the list's entries `0`, `1` and so on, and leaves out others such as `length`.
    const files = entries.filter(({ name }) => /^\d+$/.test(name));
    const paths = files.map(({ value }) =>
      this.command<{ path: string }>('DOM.getFileInfo', { objectId: value?.objectId }),
    );
    // The paths come in the order of the files, whichever is answered first.
    return (await Promise.all(paths)).map(({ path }) => path);
  }

  /** Sends a DevTools command to this page as soon as there is one. */
  async command<T = unknown>(method: string, params?: object): Promise<T> {
    // If attaching or preparing failed, every command fails with that error.
    const page = await this.prepared;
    return page.send<T>(method, params);
  }

  private async adopt(page: Page): Promise<Page> {
    // Set before listening, as the first events may already need the page's id.
    this.page = page;
    // Listens before anything is enabled, so that the worlds reported in reply to `Runtime.enable`
    // are not missed.
    page.listen({
      onEvent: (method, params) => this.hear(method, params),
      onGone: () => {
        // Set first: from here on `deliver` drops its messages and refused commands are no longer
        // reported.
        this.destroyed = true;
        this.stopSound();
        this.loading.stop();
        this.emit('destroyed');
      },
    });
    // A preload file that can't be read rejects `prepared`, and with it all later commands.
    const preload = this.preload === undefined ? '' : readFileSync(this.preload, 'utf8');
    const ownWorld = { source: pageWorldScript(this.secret) };
    const isolated = {
      source: isolatedWorldScript(this.secret, preload),
      worldName: isolatedWorld,
    };
    // The last command lets a page go that was held at its start, so it must follow the scripts,
    // the binding and the interception. The binding is made only in the isolated world; the page's
    // own scripts don't get it.
    const commands: [string, object?][] = [
      ['Inspector.enable'],
      ['Page.enable'],
      ['Page.setLifecycleEventsEnabled', { enabled: true }],
      ['Runtime.enable'],
      ['Runtime.addBinding', { name: bindingName, executionContextName: isolatedWorld }],
      ['Page.addScriptToEvaluateOnNewDocument', ownWorld],
      ['Page.addScriptToEvaluateOnNewDocument', isolated],
      ['Fetch.enable', interception()],
      ['Runtime.runIfWaitingForDebugger'],
    ];
    // Uses `page.send` directly: `command` waits for `prepared`, which waits for this method, and
    // neither would end.
    const answers = commands.map(([method, params]) =>
      page.send(method, params).catch((error: Error) => {
        // A refusal is reported but doesn't stop the others, and the page is used all the same.
        if (!this.destroyed) console.error(`Chromium refused ${method}: ${error.message}`);
      }),
    );
    // A load may overtake what was only sent: its document would find no way to this process.
    await Promise.all(answers);
    return page;
  }

  private hear(method: string, params: never): void {
    // Cases that `return` keep their event to themselves. Those that reach the end of the switch,
    // among them `Page.frameNavigated`, also pass it to `loading`.
    switch (method) {
      case 'Runtime.executionContextCreated': {
        const { id, name, auxData } = (params as { context: ExecutionContext }).context;
        // Other worlds, such as the page's own, are left out; the lookups below rely on that.
        if (name === isolatedWorld) this.worlds.set(id, auxData.frameId);
        return;
      }
      case 'Runtime.executionContextDestroyed':
        this.worlds.delete((params as { executionContextId: number }).executionContextId);
        return;
      case 'Runtime.executionContextsCleared':
        this.worlds.clear();
        // The document that listened is gone with its worlds.
        this.stopSound();
        return;
      case 'Runtime.bindingCalled': {
        const { payload, executionContextId } = params as BindingCall;
        const frameId = this.worlds.get(executionContextId);
        // The frame is found by Chromium's number of the calling world, not by anything the
        // message says. A call from an unlisted world is ignored.
        if (frameId) this.receive(JSON.parse(payload), frameId);
        return;
      }
      case 'Runtime.exceptionThrown': {
        const { exceptionDetails: details } = params as { exceptionDetails: ExceptionDetails };
        // Errors of the page's own scripts are not the preload's. One without a world is treated
        // as -1, which is not in the map, and is skipped too.
        if (!this.worlds.has(details.executionContextId ?? -1)) return;
        const text = details.exception?.description ?? details.text;
        console.error(`Unable to load preload script: ${this.preload}\n${text}`);
        this.emit('preload-error', {}, this.preload, new Error(text));
        return;
      }
      case 'Page.javascriptDialogOpening':
        if ((params as { type: string }).type === 'beforeunload') this.answerUnload();
        return;
      case 'Page.domContentEventFired':
        // Chromium asks before it closes a page only where somebody has done something.
        this.command('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {});
        break;
      case 'Fetch.requestPaused':
        void answerRequest(params as PausedRequest, this.session, this.loading, (name, answer) =>
          this.command(name, answer),
        );
        return;
      case 'Inspector.targetCrashed':
        this.emit('render-process-gone', {}, { reason: 'crashed', exitCode: 1 });
        return;
      case 'Page.frameNavigated': {
        const { frame } = params as { frame: { parentId?: string; url: string } };
        // Only the main frame has no parent; the addresses of embedded frames change no
        // permissions.
        if (!frame.parentId)
          applyPermissions(this as unknown as WebContents, this.session, frame.url);
      }
    }
    this.loading.hear(method, params);
  }

  /** The page is about to go: to another address, or because its user closes the window. */
  private answerUnload(): void {
    // When the application itself is leaving for another address, `mayClose` isn't asked.
    // Otherwise its answer decides whether the page may go.
    const accept = this.loading.leaving || this.mayClose();
    // Another client, a browser driver, may have answered first.
    this.command('Page.handleJavaScriptDialog', { accept }).catch(() => {});
  }

  private receive(message: PageMessage, frameId: string): void {
    // Not awaited: the message is handled at once, and the new place serves later questions.
    void refreshPointer();
    const frame = this.frames.get(frameId);
    // The first messages of a new page come before the news that it has replaced the old one.
    this.frames.moved(frameId, message.href);
    const sender = this as unknown as WebContents;
    if (message.kind === 'open') this.open(message);
    else if (message.kind === 'drag') this.onDrag(message);
    else if (message.kind === 'capture')
      askForCapture(this.session, frame, message.sound, async (granted) => {
        // Sound needs all three: the grant, the page's wish and a machine that has some. A page
        // that asked for sound on a silent machine gets `granted: true, sound: false`. The page
        // learns the outcome only after listening has begun.
        const sound = granted && message.sound && (await hasSystemSound());
        if (sound) this.hearSystem();
        this.answer(message.id, { granted, sound });
      });
    else if (message.kind === 'microphone')
      void hasMicrophone().then((isThere) => this.answer(message.id, isThere));
    else if (message.kind === 'deaf') this.stopSound();
    else receive(message, sender, frame, (answer) => this.deliver(answer));
  }

  /**
   * The id is that of the question, by which the page can match the two.
   */
  private answer(id: number, value: unknown): void {
    this.deliver({ kind: 'answer', id, value: codec.encode(value) });
  }

  private hearSystem(): void {
    // One source at a time: a second request ends the first, whose stop function would otherwise
    // be lost.
    this.stopSound();
    // Messages travel as JSON, which can't hold raw bytes.
    this.stopSound = hearSystem((samples) =>
      this.deliver({ kind: 'sound', samples: samples.toString('base64') }),
    );
  }

  private open({ url, name, href }: Extract<PageMessage, { kind: 'open' }>): void {
    const response = this.openHandler?.({
      url,
      frameName: name,
      features: '',
      disposition: 'new-window',
      referrer: { url: href, policy: 'strict-origin-when-cross-origin' },
    });
    // No window opens whatever the handler says. A denial is what the page gets anyway, so only
    // another answer, or a missing handler, is reported.
    if (response?.action !== 'deny')
      console.error(`The Electron stand-in opens no windows for pages: ${url}`);
  }

  private deliver(message: MainMessage): void {
    const frameId = this.page?.targetId;
    // A map keeps the order of insertion, so the last match is the newest document's world. With
    // worlds 3 and 7 both listed for the main frame, 7 gets the message.
    const world = [...this.worlds].findLast(([, frame]) => frame === frameId)?.[0];
    // Like any message to a page that isn't there yet, or no longer, it is dropped.
    if (world === undefined || this.destroyed) return;
    // The message goes as an argument, not within the function's text, so nothing in it can be
    // read as code.
    this.command('Runtime.callFunctionOn', {
      functionDeclaration: `function (message) { ${deliverName}(message); }`,
      arguments: [{ value: JSON.stringify(message) }],
      executionContextId: world,
      silent: true,
    }).catch(() => {});
  }
}

interface ExecutionContext {
  id: number;
  name: string;
  auxData: { frameId: string };
}

/**
 * The payload is JSON text, which `hear` parses into a `PageMessage`.
 */
interface BindingCall {
  payload: string;
  executionContextId: number;
}

interface ExceptionDetails {
  text: string;
  executionContextId?: number;
  exception?: { description?: string };
}
