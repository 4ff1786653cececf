import { strToU8, zipSync } from 'fflate';
import { chromium } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import type { LeadProgressPayload, WireAttachment } from '../bridge/agent';
import { withUser } from './user';

const user = withUser({ TINDRAL_MODEL_CHUNK_MS: '5' });
const replies = () => user.page.getByRole('article', { name: 'Tindral' });
const stopButton = () => user.page.getByRole('button', { name: 'Stop agent (Esc)' });

beforeAll(async () => {
  await user.open();
  await user.signIn();
  await user.page.getByRole('button', { name: 'Chat', exact: true }).click();
  // The rail opens over the chat while the pointer rests on it.
  await user.page.mouse.move(400, 300);
});

async function say(text: string) {
  const composer = user.page.getByRole('textbox', { name: 'Message', exact: true });
  await composer.fill(text);
  await composer.press('Enter');
}

test('a search grows and ends while another conversation works, and brings its results', async () => {
  const reports: LeadProgressPayload[] = [];
  await user.page.exposeFunction('noteReport', (report: LeadProgressPayload) => {
    reports.push(report);
  });
  await user.page.evaluate('window.api.onLeadProgress(noteReport)');
  await say('Find 20 fintech companies in Berlin');
  await replies().getByText('will appear here by itself').waitFor();

  await user.page.getByRole('button', { name: 'New conversation' }).click();
  await say('Show me a table');
  await replies().getByRole('cell', { name: 'LinkedIn', exact: true }).waitFor();
  expect(reports.at(-1)?.ended).toBeUndefined();

  await user.page.getByRole('button', { name: 'Conversations' }).click();
  await user.page.getByRole('menuitem', { name: /fintech/i }).click();
  await replies().getByText('Here are all 20').waitFor();
  const found = [...new Set(reports.map((report) => report.found))];
  expect(found.length).toBeGreaterThan(3);
  expect(found).toEqual(found.toSorted((a, b) => a - b));
  expect(reports.at(-1)).toMatchObject({ found: 20, ended: 'finished' });
  await stopButton().waitFor({ state: 'detached' });
});

/** Stores files and sends them in a conversation of their own; resolves with the agent's reply. */
function sendFiles(files: WireAttachment[]): Promise<string> {
  return user.page.evaluate(async (attachments) => {
    const { api } = window;
    const conversation = crypto.randomUUID();
    const reply = new Promise<string>((resolve) => {
      api.onMessage(({ sessionKey, type, content }) => {
        if (sessionKey === conversation && type !== 'progress') resolve(content);
      });
    });
    for (const { content, mimeType } of attachments) await api.mediaSave(content, mimeType, '');
    await api.sendMessageWithAttachments('Have a look', attachments, conversation);
    return reply;
  }, files);
}

test('the agent reads an attached document and gets pictures, which the page can show', async () => {
  const sheet = zipSync({
    'xl/worksheets/sheet1.xml': strToU8('<row><c r="A1"><v>Ada Moreau</v></c></row>'),
  });
  const document = {
    mimeType: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
    fileName: 'people.xlsx',
    content: Buffer.from(sheet).toString('base64'),
  };
  expect(await sendFiles([document])).toMatch(/I'll read people\.xlsx[\s\S]*> Ada Moreau/);

  const picture = await user.page.screenshot();
  const image = { mimeType: 'image/png', content: picture.toString('base64') };
  expect(await sendFiles([image, image])).toContain('Your 2 pictures have arrived');
  const shown = await user.page.evaluate(async (content) => {
    const saved = await window.api.mediaSave(content, 'image/png', '');
    if (!saved.success) throw new Error(saved.error);
    const element = new Image();
    element.src = (await window.api.mediaResolve(saved.hash, saved.ext)) ?? '';
    await element.decode();
    return [element.naturalWidth === saved.width, element.naturalHeight === saved.height];
  }, image.content);
  expect(shown).toEqual([true, true]);
});

test("the agent's browser stands beside the window, shows what it found, and ends with the application", async () => {
  await user.page.getByRole('button', { name: 'New conversation' }).click();
  await say('Open your browser');
  await replies().getByText('€228 a month').waitFor();

  const port = user.application.gatewayPort + 11;
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const page = browser.contexts()[0]!.pages()[0]!;
  expect(await page.getByRole('status').textContent()).toBe('For 12 people: €228 a month.');
  const ends = () => page.evaluate(() => [screenX, screenX + outerWidth]);
  const left = await user.page.evaluate(() => screenX);
  await expect.poll(ends).toEqual([0, left]);

  await page.evaluate(() => moveTo(100, 100));
  await user.page.evaluate(() => window.api.showBrowser());
  await expect.poll(ends).toEqual([0, left]);
  const closed = new Promise((resolve) => browser.once('disconnected', resolve));
  await user.quit();
  await closed;
});
