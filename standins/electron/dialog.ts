/*
 * Shows message, open and save dialogs as small browser windows. Each of these methods turns its
 * options into a `Question`; `ask` loads it as a page and waits for the page's answer or for the
 * window to close, whichever comes first, and the method shapes the result for its caller. When a
 * test has prepared an answer in a file, that one is used up and no window opens.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, isAbsolute, join } from 'node:path';
import type {
  Dialog,
  FileFilter,
  MessageBoxOptions,
  OpenDialogOptions,
  SaveDialogOptions,
} from 'electron';
import { BrowserWindow } from './browser-window';
import { getPath } from './paths';
import { screen } from './screen';
import { strict } from './strict';

export const dialog = strict<Dialog>('dialog', {
  async showMessageBox(...args: [MessageBoxOptions] | [unknown, MessageBoxOptions]) {
    const {
      message,
      detail,
      title,
      buttons = ['OK'],
      ...options
    } = args.at(-1) as MessageBoxOptions;
    const { defaultId = 0, cancelId = 0 } = options;
    const answer = await ask<number>('showMessageBox', {
      title: title || message,
      body: `<h1>${escapeHtml(message)}</h1><p>${escapeHtml(detail ?? '')}</p>`,
      buttons,
      defaultId,
      script: 'submit = index => index',
    });
    // `??` keeps an answer of 0, the first button; a window closed without an answer falls back to
    // `cancelId`.
    return { response: answer ?? cancelId, checkboxChecked: false };
  },

  showErrorBox(title: string, content: string) {
    console.error(`${title}\n${content}`);
    void dialog.showMessageBox({ type: 'error', title, message: title, detail: content });
  },

  async showOpenDialog(...args: [OpenDialogOptions] | [unknown, OpenDialogOptions]) {
    const { title = 'Open', properties = [], filters = [] } = args.at(-1) as OpenDialogOptions;
    if (properties.includes('openDirectory'))
      throw new Error('The Electron stand-in chooses files, not folders.');
    const many = properties.includes('multiSelections') ? 'multiple' : '';
    const filePaths = await ask<string[]>('showOpenDialog', {
      title,
      body: `<h1>${escapeHtml(title)}</h1><input type="file" ${many} accept="${accepted(filters)}">`,
      buttons: ['Cancel', 'Open'],
      defaultId: 1,
      script: `submit = index => index === 1 && input.files.length ? [...input.files] : null`,
    });
    return { canceled: !filePaths, filePaths: filePaths ?? [] };
  },

  async showSaveDialog(...args: [SaveDialogOptions] | [unknown, SaveDialogOptions]) {
    const { title = 'Save', defaultPath = '', filters = [] } = args.at(-1) as SaveDialogOptions;
    const folder = getPath('downloads');
    // A relative path keeps just its last part: `notes/plan.md` is proposed as `plan.md` in the
    // downloads folder.
    const proposed = isAbsolute(defaultPath) ? defaultPath : join(folder, basename(defaultPath));
    const filePath = await ask<string>('showSaveDialog', {
      title,
      body: `<h1>${escapeHtml(title)}</h1><input aria-label="File" value="${escapeHtml(proposed)}">`,
      buttons: ['Cancel', 'Save'],
      defaultId: 1,
      script: `submit = index => index === 1 && input.value.trim() || null`,
    });
    return { canceled: !filePath, filePath: filePath ? named(filePath, filters) : '' };
  },
});

interface Question {
  title: string;
  /** The dialog's contents, as HTML. */
  body: string;
  buttons: string[];
  /**
   * Index into `buttons` of the one that gets the focus and that Enter in the input stands for.
   */
  defaultId: number;
  /** Sets `submit`, which turns the pressed button into the answer. */
  script: string;
}

/** Shows a small window with a question; undefined when it is closed without an answer. */
async function ask<T>(kind: string, question: Question): Promise<T | undefined> {
  const prepared = preparedAnswer(kind);
  // Tests the record and not its answer, so that a prepared null still counts, as a dialog the
  // user cancelled.
  if (prepared) return prepared.answer as T;
  const { workArea } = screen.getPrimaryDisplay();
  // Centred across the work area, with a third of the spare height above: in one of 1440 by 900 at
  // the origin, x is 500 and y 227.
  const [width, height] = [440, 220];
  const window = new BrowserWindow({
    x: Math.round(workArea.x + (workArea.width - width) / 2),
    y: Math.round(workArea.y + (workArea.height - height) / 3),
    width,
    height,
    alwaysOnTop: true,
  });
  // It is no window of the application's: closing it as the last one ends nothing.
  window.unlist();
  // Listened for before loading starts, so that closing the window during the load isn't missed;
  // both waits below race against it.
  const closed = new Promise<undefined>((resolve) =>
    window.once('closed', () => resolve(undefined)),
  );
  try {
    await Promise.race([window.loadURL(page(question)), closed]);
    if (window.isDestroyed()) return undefined;
    return (await Promise.race([window.webContents.evaluateAnswer('answer'), closed])) as T;
  } finally {
    window.destroy();
  }
}

/**
 * For tests: the file named in TINDRAL_DIALOG_ANSWERS holds an answer a line, each a JSON record of
 * the dialog's `kind` and its `answer`; a dialog takes the first one of its kind.
 */
function preparedAnswer(kind: string): { answer: unknown } | undefined {
  const path = process.env.TINDRAL_DIALOG_ANSWERS;
  if (!path || !existsSync(path)) return undefined;
  // Blank lines are dropped, as `JSON.parse` would throw on them.
  const lines = readFileSync(path, 'utf8').split('\n').filter(Boolean);
  const at = lines.findIndex((line) => JSON.parse(line).kind === kind);
  if (at < 0) return undefined;
  const [line] = lines.splice(at, 1);
  // A taken answer leaves the file, so two dialogs of one kind get their two lines in order.
  writeFileSync(path, lines.join('\n'));
  return JSON.parse(line!);
}

const accepted = (filters: FileFilter[]) =>
  filters
    .flatMap(({ extensions }) => extensions)
    .map((extension) => (extension === '*' ? '*/*' : `.${escapeHtml(extension)}`))
    .join();

/** Gives a name without an ending the one of the first filter, as system dialogs do. */
function named(path: string, [filter]: FileFilter[]): string {
  const [extension = '*'] = filter?.extensions ?? [];
  // Looks at the last part alone, so a dot in a folder's name doesn't count: with `md` as the
  // first ending, `/my.files/plan` becomes `/my.files/plan.md`.
  return extension === '*' || basename(path).includes('.') ? path : `${path}.${extension}`;
}

/**
 * Single quotes pass unchanged, so attributes filled with the result need double quotes.
 */
const escapeHtml = (text: string) =>
  text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`);

/**
 * `body` and `script` go in as they are, so callers must escape the text they put there. Buttons
 * are numbered by their place in the document, so `body` may hold none of its own. `script` has to
 * set `submit` before a button is pressed, and Escape closes the window, which `ask` takes as no
 * answer.
 */
function page({ title, body, buttons, defaultId, script }: Question): string {
  const button = (label: string, index: number) =>
    `<button ${index === defaultId ? 'autofocus class="default"' : ''}>${escapeHtml(label)}</button>`;
  return `data:text/html;charset=utf-8,${encodeURIComponent(`<!doctype html>
<title>${escapeHtml(title)}</title>
<style>
  :root { color-scheme: light dark; font: 14px/1.45 system-ui, sans-serif; }
  body { margin: 0; padding: 24px; height: 100vh; box-sizing: border-box; display: flex;
    flex-direction: column; gap: 12px; }
  h1 { font-size: 16px; margin: 0; }
  p { margin: 0; white-space: pre-wrap; overflow: auto; }
  input { font: inherit; padding: 6px; }
  footer { margin-top: auto; display: flex; justify-content: flex-end; gap: 8px; }
  button { font: inherit; padding: 6px 16px; }
  .default { font-weight: 600; }
</style>
${body}
<footer>${buttons.map(button).join('')}</footer>
<script>
  let submit;
  const input = document.querySelector('input');
  ${script};
  const answer = new Promise((resolve) => {
    const all = [...document.querySelectorAll('button')];
    all.forEach((button, index) => { button.onclick = () => resolve(submit(index)); });
    addEventListener('keydown', (event) => {
      if (event.key === 'Escape') window.close();
      if (event.key === 'Enter' && event.target === input) resolve(submit(${defaultId}));
    });
  });
</script>`)}`;
}
