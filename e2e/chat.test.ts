/*
 * Drives the chat view and checks that replies, drafts and keyboard focus survive what happens
 * around them: stopping, switching conversations, restarts, a crash, a killed gateway and signing
 * out. The tests share one application and depend on their order, as the conversation with the
 * long reply, left by the test of two conversations, is the one looked for after the restart and
 * the crash. A visible stop button means that the conversation on show is still working.
 */
import type { Locator } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { withUser } from './user';

// Long replies take half a minute, so that there is time to do things meanwhile.
const user = withUser({ TINDRAL_MODEL_CHUNK_MS: '60' });
const { composer, replies, say } = user;
const sent = () => user.page.getByRole('article', { name: 'You' });
const stopButton = () => user.page.getByRole('button', { name: 'Stop agent (Esc)' });

beforeAll(async () => {
  await user.open();
  await user.signIn();
  await openChat();
});

async function openChat() {
  await user.page.getByRole('button', { name: 'Chat', exact: true }).click();
}

const newConversation = () => user.page.getByRole('button', { name: 'New conversation' }).click();

/**
 * Compared inside the page: the composer is ready when it holds the keyboard focus.
 */
const isReadyToType = () => composer().evaluate((input) => input === document.activeElement);

const openMenu = () => user.page.getByRole('button', { name: / – conversations$/ }).click();

async function openConversation(title: RegExp) {
  await openMenu();
  await choose(title);
}

/**
 * Apart from openConversation because one test keeps the menu open for a while before it chooses.
 */
async function choose(title: RegExp) {
  await user.page.getByRole('option', { name: title }).click();
}

/** Without the space between blocks, which a reply that was seen growing lays out in its own way. */
const wordsOf = async (articles: Locator) =>
  (await articles.allTextContents()).map((text) => text.replace(/\s+/g, ''));

/** Asks for a long reply and waits until some of it is there. */
async function watchLongReplyGrow() {
  // Counted first, so that the wait below is for a new reply. Otherwise growsBeyond could be
  // satisfied by an older one that is already long.
  const before = await replies().count();
  await say('Write a long reply');
  await expect.poll(() => replies().count()).toBe(before + 1);
  await growsBeyond(400);
}

/**
 * Measures the last reply of the conversation on show, whichever that is.
 */
async function growsBeyond(length: number) {
  await expect
    .poll(async () => (await replies().last().textContent())?.length)
    .toBeGreaterThan(length);
}

async function stop() {
  await user.page.keyboard.press('Escape');
  await stopButton().waitFor({ state: 'detached' });
}

test('the small model answers a greeting, the agent uses its skills', async () => {
  // Has to run before the first tone, as a context made earlier would not be noted.
  await user.page.evaluate(followSound);
  await composer().fill('Hello there');
  await user.page.getByRole('button', { name: 'Send message' }).click();
  await replies().getByText('Hello! Here are some things to try').waitFor();
  await say('List my accounts');
  await replies().getByRole('cell', { name: 'Ines Calder' }).waitFor();
  await stopButton().waitFor({ state: 'detached' });
  await expect.poll(() => user.page.evaluate('sound.state')).toBe('suspended');
});

/** Runs in the page: notes what plays its tones, which is to rest after the last one. */
function followSound() {
  window.AudioContext = class extends AudioContext {
    /**
     * Each new context replaces the one noted before, so `sound` is the latest. The name after
     * extends still means the browser's own class, as it is read before the assignment.
     */
    constructor() {
      super();
      Object.assign(window, { sound: this });
    }
  };
}

test('one writes on while and after a file is picked', async () => {
  const { page } = user;
  await newConversation();
  await page.getByRole('button', { name: 'Attach file' }).click();
  // Waited for before the click that causes it, so that the event can't be missed; awaited only
  // afterwards.
  const picking = page.waitForEvent('filechooser');
  await page.getByRole('menuitem', { name: 'Document' }).click();
  const file = { name: 'leads.csv', mimeType: 'text/csv', buffer: Buffer.from('name\nAda\n') };
  const picker = await picking;
  // The picker is still unanswered here, and the composer has the focus already.
  await expect.poll(isReadyToType).toBe(true);
  await picker.setFiles(file);
  await page.getByRole('button', { name: 'Remove leads.csv' }).waitFor();
  // Goes to whatever has the focus, so the message only comes about if attaching the file left the
  // focus in the composer.
  await page.keyboard.type('Hello there');
  await page.keyboard.press('Enter');
  await sent().getByText('leads.csv').waitFor();
  await stopButton().waitFor({ state: 'detached' });
});

test('a reply stopped half-way keeps what was written, and the composer is free again', async () => {
  // Also the index of the reply to come: with 3 replies there, the long one is nth(3) and the
  // answer to “Hello again” nth(4).
  const count = await replies().count();
  await watchLongReplyGrow();
  await stopButton().click();
  await expect.poll(isReadyToType).toBe(true);
  // Noted right after the stop and compared once another reply has ended, so that text arriving
  // late would show.
  const text = await wordsOf(replies().last());
  await say('Hello again');
  await replies()
    .nth(count + 1)
    .getByText('Hello!')
    .waitFor();
  await stopButton().waitFor({ state: 'detached' });
  expect(await wordsOf(replies().nth(count))).toEqual(text);
});

test('two conversations work at once, and neither mixes with the other', async () => {
  await newConversation();
  await watchLongReplyGrow();
  await newConversation();
  await expect.poll(isReadyToType).toBe(true);
  await say('Hello from elsewhere');
  // Opened while the short reply may still be on its way; it is used only after that reply has
  // ended.
  await openMenu();
  await replies().getByText('Hello! Here are some things to try').waitFor();
  expect(await sent().allTextContents()).toEqual([expect.stringContaining('Hello from elsewhere')]);
  await stopButton().waitFor({ state: 'detached' });

  // The end of a reply leaves an open menu open.
  await choose(/long reply/i);
  // Still there on return: the long reply was not stopped by leaving it.
  await stopButton().waitFor();
  await expect.poll(isReadyToType).toBe(true);
  await growsBeyond(1500);
  await stop();
  // Pages turn from where one writes.
  const scrolled = () =>
    user.page.getByRole('region', { name: 'Messages' }).evaluate(({ scrollTop }) => scrollTop);
  // Read only after the stop, as a reply still growing could move the view by itself.
  const end = await scrolled();
  await user.page.keyboard.press('PageUp');
  await expect.poll(scrolled).toBeLessThan(end);
  // One message only: the greeting from the other conversation must not be here.
  expect(await sent().allTextContents()).toEqual([expect.stringContaining('Write a long reply')]);
});

test('after a restart a conversation is as it was', async () => {
  // Relies on the conversation left on show by the test before, whose reply was stopped and no
  // longer changes.
  const before = await wordsOf(replies());
  await user.quit();
  await findAgain(before);
});

test('after a crash nothing is missing that was said or written', async () => {
  await say('List my accounts');
  await replies().last().getByRole('cell', { name: 'Ines Calder' }).waitFor();
  await stopButton().waitFor({ state: 'detached' });
  // Waits for the reply to finish growing on screen as well, so that `before` holds all of it.
  await user.page.locator('[data-growing]').waitFor({ state: 'detached' });
  const before = await wordsOf(replies());
  await composer().fill('Dear Ms Berg');
  // A crash leaves no chance to save, so the draft must be in the database before it.
  await expect.poll(() => user.page.evaluate(readArchive)).toContain('Dear Ms Berg');
  await user.crash();
  await findAgain(before);
  expect(await composer().inputValue()).toBe('Dear Ms Berg');
});

/** Opens the application anew, and in it the conversation with these replies. */
async function findAgain(before: string[]) {
  await user.open();
  await openChat();
  await openConversation(/long reply/i);
  // allTextContents doesn't wait; read too early, it would give an empty list.
  await replies().first().waitFor();
  expect(await wordsOf(replies())).toEqual(before);
}

/** Runs in the page. */
function readArchive(): Promise<string> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open('tindral');
    opening.onerror = reject;
    opening.onsuccess = () => {
      const all = opening.result.transaction('transcripts').objectStore('transcripts').getAll();
      all.onsuccess = () => resolve(JSON.stringify(all.result));
      // Closing lets the transaction already begun finish, so the result still arrives, and the
      // connection doesn't linger in the page.
      opening.result.close();
    };
  });
}

test('a gateway killed in mid-reply is back by itself', async () => {
  await watchLongReplyGrow();
  // Signing in has restarted the gateway: the last one named is the one that runs.
  const gateways = user.application.log().match(/(?<=Gateway listening .*\(process )\d+/g);
  // SIGKILL can't be caught, so the gateway has no chance to say goodbye. Had no log line matched,
  // the number would be NaN and process.kill would throw.
  process.kill(Number(gateways?.at(-1)), 'SIGKILL');
  await user.page
    .getByRole('paragraph')
    .filter({ hasText: 'Tindral was interrupted before it had finished.' })
    .waitFor();
  await stopButton().waitFor({ state: 'detached' });
  // Nothing was reopened or reconnected by hand before this question.
  await say('List my accounts');
  await replies().last().getByRole('cell', { name: 'Ines Calder' }).waitFor();
});

test('a half-written message waits for its user while they are signed out', async () => {
  await stopButton().waitFor({ state: 'detached' });
  await composer().fill('Dear Ms Berg, how are you?');
  // void keeps the promise from being returned, so evaluate doesn't wait for the sign-out to
  // finish.
  await user.page.evaluate(() => void window.api.auth.logout());
  await user.signIn();
  await openChat();
  // Polled, as the draft may come back a moment after the view.
  await expect.poll(() => composer().inputValue()).toBe('Dear Ms Berg, how are you?');
});
