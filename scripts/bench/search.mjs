// How fast Ctrl+K finds what was said in 200 conversations of 100 messages. `npm run bench` runs it with
// the others; on its own: `node scripts/bench/search.mjs`.
import { runAlone } from './alone.mjs';
import { withApp } from './bench-app.mjs';
import { part } from './bench-page.mjs';

const COMMON = 'territory';
const RARE = 'quince';

/** @returns {Promise<import('../bench.mjs').Row[]>} */
export async function benchSearch() {
  return withApp({}, async ({ page }) => {
    const chat = page.getByRole('button', { name: 'Chat', exact: true });
    await chat.waitFor();
    await page.evaluate(fillConversations, { common: COMMON, rare: RARE });
    await page.reload();
    await chat.waitFor();
    await page.keyboard.press('Control+K');
    await page.getByRole('combobox').waitFor();
    const common = await page.evaluate(typeQuery, COMMON);
    const rare = await page.evaluate(typeQuery, RARE);
    return [
      { name: 'First messages found in 200 conversations', value: common.found, budget: 100 },
      { name: 'The only one, in the oldest of them', value: rare.found, budget: 250 },
      {
        name: 'A letter typed meanwhile, p90',
        value: part([...common.letters, ...rare.letters], 0.9),
        budget: 50,
      },
    ].map((row) => ({ ...row, unit: 'ms' }));
  });
}

/** Runs in the page: conversations as they are stored, the older ones in the archive. */
async function fillConversations(/** @type {{ common: string, rare: string }} */ { common, rare }) {
  const day = 86_400_000;
  const user = await window.api.auth.getUser();
  const userId = /** @type {any} */ (user).user?.id ?? /** @type {any} */ (user).id;
  const text = `We looked at the ${common} plan, the **quota** of each team and who is to call whom. `;
  const timeOf = (/** @type {number} */ index) => new Date(Date.now() - index * day).toISOString();
  const tasks = Array.from({ length: 200 }, (_, index) => ({
    id: `bench-${index}`,
    name: `Conversation ${index}`,
    createdAt: timeOf(index),
    updatedAt: timeOf(index),
    lastMessageAt: timeOf(index),
    messageCount: 100,
    hasUnread: false,
  }));
  /** @type {IDBDatabase} */
  const database = await new Promise((resolve, reject) => {
    const request = indexedDB.open('tindral');
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
  const archive = database.transaction('transcripts', 'readwrite').objectStore('transcripts');
  for (const [index, { id }] of tasks.entries()) {
    const messages = Array.from({ length: 100 }, (_, number) => ({
      id: `${id}-${number}`,
      type: number % 2 ? 'agent' : 'user',
      status: 'result',
      content: index === 199 && number === 0 ? `About ${rare}` : text.repeat(1 + (number % 4)),
      timestamp: timeOf(index),
    }));
    const key = `tindral_task_msgs_v8_${userId}_${id}`;
    if (index < 60) localStorage.setItem(key, JSON.stringify(messages));
    else archive.put(JSON.stringify(messages), key);
  }
  await new Promise((resolve) => {
    archive.transaction.oncomplete = resolve;
  });
  database.close();
  // The page saves its own list when it goes.
  window.addEventListener('pagehide', () =>
    localStorage.setItem(`tindral_tasks_v8_${userId}`, JSON.stringify(tasks)),
  );
}

/** Runs in the page: from each letter to its frame, and from a whole query to the first message found. */
async function typeQuery(/** @type {string} */ query) {
  const field = /** @type {HTMLInputElement} */ (document.querySelector('[role=combobox]'));
  const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value') ?? {};
  const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  const messages = () => document.querySelectorAll('[role=option][id*="-msg-"]').length;
  const write = async (/** @type {string} */ text) => {
    const start = performance.now();
    set?.call(field, text);
    field.dispatchEvent(new Event('input', { bubbles: true }));
    await frame();
    return performance.now() - start;
  };
  const letters = [];
  for (let length = 1; length <= query.length; length++) {
    letters.push(await write(query.slice(0, length)));
  }
  await write('');
  while (messages() > 0) await frame();
  const start = performance.now();
  await write(query);
  while (messages() === 0) await frame();
  return { letters, found: performance.now() - start };
}

await runAlone(import.meta.url, benchSearch);
