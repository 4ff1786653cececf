/*
 * Drives the application's window through Playwright and checks agent work that takes time: a
 * search running beside another conversation, dropped files being read, and a browser shared with
 * the user. One user and one running application serve the tests, signed in once before the first.
 * The stop button's disappearance is taken as the end of a turn. The last test leaves the
 * application closed, so a test added after it has to open it first.
 */
import { chromium } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { pdf } from '../standins/gateway/pdf-fixture';
import { withUser } from './user';

const user = withUser({ TINDRAL_MODEL_CHUNK_MS: '5' });
const { replies, say } = user;
const stopButton = () => user.page.getByRole('button', { name: 'Stop agent (Esc)' });

beforeAll(async () => {
  await user.open();
  await user.signIn();
  await user.goTo('Chat');
});

/**
 * No signing in here: the session is expected to survive quitting.
 */
async function openChat() {
  await user.open();
  await user.goTo('Chat');
}

const conversation = (name: RegExp) => user.page.getByRole('option', { name });
const newConversation = () => user.page.getByRole('button', { name: 'New conversation' }).click();

test('a search grows under its reply while another conversation works, and the bell tells its end', async () => {
  const { page } = user;
  await say('Find 20 fintech companies in Berlin');
  // Until the counter is on show nothing matches, and Number(undefined) gives NaN, which is not
  // greater than 0, so the poll goes on. “Searching: 7 found” gives 7.
  const found = async () => {
    const text = await replies().last().textContent();
    return Number(/Searching: (\d+) found/.exec(text ?? '')?.[1]);
  };
  await expect.poll(found).toBeGreaterThan(0);
  const first = await found();
  await expect.poll(found).toBeGreaterThan(first);

  await newConversation();
  await say('Show me a table');
  await replies().getByRole('cell', { name: 'LinkedIn', exact: true }).waitFor();

  await page.getByRole('button', { name: 'Notifications, 1 new' }).click();
  await page.getByText('I finished: Find 20 Fintech Companies in Berlin').waitFor();
  // Without exact, any button whose name merely contains “Show me” would match too.
  await page.getByRole('button', { name: 'Show me', exact: true }).click();
  await replies().getByText('Here are all 20').waitFor();
  await stopButton().waitFor({ state: 'detached' });
});

/** Drops files onto the window, as a hand does. */
async function drop(files: { name: string; type: string; bytes: Buffer }[]): Promise<void> {
  // Base64 carries the bytes into the page as plain text; atob there gives back one character per
  // byte.
  const sent = files.map(({ bytes, ...file }) => ({ ...file, base64: bytes.toString('base64') }));
  await user.page.evaluate(async (dropped) => {
    const dataTransfer = new DataTransfer();
    for (const { name, type, base64 } of dropped) {
      const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
      dataTransfer.items.add(new File([bytes], name, { type }));
    }
    // The events bubble so that listeners above the body hear them, and are cancelable so that a
    // handler can claim the drop.
    const event = { dataTransfer, bubbles: true, cancelable: true };
    document.body.dispatchEvent(new DragEvent('dragover', event));
    document.body.dispatchEvent(new DragEvent('drop', event));
  }, sent);
}

test('a document and pictures dropped on the window are read, and are there after a restart', async () => {
  await newConversation();
  // A screenshot serves as a real PNG; both pictures share its bytes and differ only in name.
  const bytes = await user.page.screenshot();
  const picture = { type: 'image/png', bytes };
  await drop([{ name: 'offer.pdf', type: 'application/pdf', bytes: pdf }]);
  await user.page.getByRole('button', { name: 'Remove offer.pdf' }).waitFor();
  await say('Have a look');
  await replies().getByText('Oakline pays').waitFor();
  await stopButton().waitFor({ state: 'detached' });
  await drop([
    { name: 'one.png', ...picture },
    { name: 'two.png', ...picture },
  ]);
  await user.page.getByRole('button', { name: 'Remove two.png' }).waitFor();
  await say('Look at these');
  await replies().getByText('Your 2 pictures have arrived').waitFor();
  await stopButton().waitFor({ state: 'detached' });

  await user.quit();
  await openChat();
  await user.page.getByRole('button', { name: / – conversations$/ }).click();
  await conversation(/look/i).click();
  await user.page.getByRole('button', { name: 'Open one.png' }).click();
  const whole = user.page.getByRole('dialog').getByRole('img', { name: 'one.png' });
  // naturalWidth is 0 until an image has loaded, so this waits for real pixels, not just for the
  // element.
  await expect
    .poll(() => whole.evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBeGreaterThan(100);
  await user.page.keyboard.press('Escape');
  await whole.waitFor({ state: 'detached' });
  await user.page.getByRole('button', { name: 'offer.pdf' }).waitFor();
});

test('the user takes the browser over from the agent and gives it back', async () => {
  const { page } = user;
  await newConversation();
  await say('Open your browser');
  const chat = page.getByRole('main');
  await chat.getByRole('button', { name: 'Take over' }).click();
  await replies().getByText("It's yours").waitFor();
  await chat.getByRole('button', { name: 'Give it back' }).click();
  await replies().getByText('The page is still open in my browser').waitFor();
  await stopButton().waitFor({ state: 'detached' });
});

test("the agent's browser stands beside the window, shows what it found, and ends with the application", async () => {
  await newConversation();
  await say('Open your browser');
  await replies().getByText('€228 a month').waitFor();

  // The browser's debugging port lies 11 above the gateway's: 18000 would give 18011.
  const port = user.application.gatewayPort + 11;
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  // Each conversation has a tab of its own.
  const tabs = browser.contexts()[0]!.pages();
  // Counts the price line in each tab. [0, 1] makes indexOf(1) pick the second tab, which is the
  // one this conversation opened.
  const prices = await Promise.all(
    tabs.map((tab) => tab.getByText('For 12 people: €228 a month.').count()),
  );
  const page = tabs[prices.indexOf(1)]!;
  // Left and right edge of the browser window. [0, left] means that it starts at the screen's edge
  // and ends exactly where the application's window begins.
  const ends = () => page.evaluate(() => [screenX, screenX + outerWidth]);
  const left = await user.page.evaluate(() => screenX);
  await expect.poll(ends).toEqual([0, left]);

  // Moved away on purpose, so that showBrowser has something to put right.
  await page.evaluate(() => moveTo(100, 100));
  await user.page.evaluate(() => window.api.showBrowser());
  await expect.poll(ends).toEqual([0, left]);
  // Listens before quitting, or the disconnect could pass unheard.
  const closed = new Promise((resolve) => browser.once('disconnected', resolve));
  await user.quit();
  await closed;
});
