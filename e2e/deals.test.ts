/*
 * Checks how events about customers gather into deals, how outcomes become advice, and how
 * pipelines run. Most steps call window.api.alive inside the page instead of pressing buttons, and
 * some read or damage the files kept under the user's home. The tests share one application and
 * what it has stored, so company names differ from test to test. The last one disconnects the
 * agent, and a test after it would have to connect again.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import type { DealSessionQuery, NewEvent } from '../bridge/deals';
import { withUser } from './user';

const user = withUser();
beforeAll(async () => {
  await user.open();
  await user.signIn();
  await user.page.getByRole('button', { name: 'Chat', exact: true }).waitFor();
});

/**
 * Numbers the events through the whole file: e1, e2 and so on, so no two tests hand in the same
 * id.
 */
let count = 0;

/** Hands an event in, as whoever learns of it would. */
function tell(type: string, identifiers: Partial<NewEvent>) {
  const event = { id: `e${++count}`, type, source: 'test', payload: {}, ...identifiers };
  return user.page.evaluate(
    (event) => window.api.alive.processEvent({ timestamp: new Date(), ...event } as NewEvent),
    event,
  );
}

/**
 * Gives the error as text too, so that a poll can go on asking until the story is there.
 */
async function storyOf(query: DealSessionQuery): Promise<string> {
  const answer = await user.page.evaluate((q) => window.api.alive.getDealContext(q), query);
  return answer.success ? answer.context : answer.error;
}

/** The file of that name, wherever the application keeps it. */
function stored(name: string): string {
  // Searches every folder under the home and takes the first path with that ending. If there is
  // none, join throws.
  const files = readdirSync(user.home, { recursive: true, encoding: 'utf8' });
  return join(user.home, files.find((file) => file.endsWith(name))!);
}

/**
 * There is no signing in: the session has to survive, and the Chat button shows that it did.
 */
async function restart() {
  await user.quit();
  await user.open();
  await user.page.getByRole('button', { name: 'Chat', exact: true }).waitFor();
}

test('a champion who changes jobs is told at any hour, once, and remembered', async () => {
  const { page } = user;
  await page.evaluate(() => {
    const heard: unknown[] = [];
    // Collects in the page, so the list is lost with the restart and has to be read before it.
    window.api.alive.onNotification((notification) => heard.push(notification.detail));
    Object.assign(window, { heard });
  });
  expect(await tell('champion_job_changed', { companyName: 'Acme' })).toEqual({ success: true });
  const heard = () => page.evaluate(() => (window as unknown as { heard: unknown[] }).heard);
  // The whole list is compared, so a second notification present by then would fail it.
  await expect.poll(heard).toEqual(['Key contact at Acme changed jobs']);
  await restart();
  // Asked in capitals, though told as “Acme”.
  expect(await storyOf({ companyName: 'ACME' })).toContain('Champion changed jobs');
});

test('whatever a customer is called, the events gather in one deal', async () => {
  // This event ties the address to the company name. The next gives only a web address in mixed
  // case, the one after only the name with a hyphen, yet all three must be found by the e-mail
  // address.
  await tell('email_replied', { contactEmail: 'jo@blue.example', companyName: 'Blue Harbor' });
  await tell('meeting_scheduled', { accountDomain: 'https://www.BLUE.example/' });
  await tell('funding_announced', { companyName: 'Blue-Harbor' });
  // Every plain JavaScript object inherits a property called constructor, so a careless lookup by
  // this name would find something that is no deal.
  await tell('news_mention', { companyName: 'Constructor' });
  const story = () => storyOf({ email: 'jo@blue.example' });
  await expect
    .poll(story)
    .toMatch(/Funding announced[\s\S]+Meeting scheduled[\s\S]+Reply received/);
  await expect.poll(() => storyOf({ companyName: 'Constructor' })).toContain('News mention');
});

test('what works is learned and kept; damaged outcomes are put aside', async () => {
  const nothing = await user.page.evaluate(() => window.api.alive.logOutcome(undefined as never));
  expect(nothing).toMatchObject({ success: false });
  await user.page.evaluate(async () => {
    const log = (outcome: string, day: number) =>
      window.api.alive.logOutcome({
        actionType: 'email_sent',
        outcome,
        context: { sendTime: new Date(2025, 2, day, 9) },
      });
    // Days of March 2025, as months count from 0: the 4th is a Tuesday, the 7th a Friday.
    const [tuesday, friday] = [4, 7];
    // 20 good replies out of 60 on Tuesday, a third, against none out of 10 on Friday.
    for (let n = 0; n < 60; n++) await log(n < 20 ? 'positive_reply' : 'no_reply', tuesday);
    for (let n = 0; n < 10; n++) await log('no_reply', friday);
    await window.api.alive.updatePlaybook();
  });
  const file = stored('outcome-logs.json');
  await user.quit();
  // Without its last 20 characters the file is no longer complete JSON.
  const damaged = readFileSync(file, 'utf8').slice(0, -20);
  writeFileSync(file, damaged);
  await restart();
  const answer = await user.page.evaluate(() => window.api.alive.getContext());
  // The line break right after Tuesday rules out a second day. The advice was worked out before
  // the damage and must not be lost with the log.
  expect(answer).toMatchObject({
    context: expect.stringContaining('**Best Days to Send:** Tuesday\n'),
  });
  // The damaged log is kept beside the old place under another name, unchanged to the last
  // character.
  expect(
    readFileSync(stored(readdirSync(join(file, '..')).find((f) => /damaged/.test(f))!), 'utf8'),
  ).toBe(damaged);
});

test('a pipeline works beside the chat and says nothing in it', async () => {
  const { page } = user;
  await page.getByRole('button', { name: 'Chat', exact: true }).click();
  await page.getByRole('textbox', { name: /message/i }).fill('Show me a table');
  await page.keyboard.press('Enter');
  const run = await page.evaluate(() =>
    window.api.alive.runPipeline('research-to-outreach', {
      targetCompany: 'acme.com',
      targetContact: 'jane@acme.com',
    }),
  );
  expect(run).toMatchObject({ success: true, result: { stagesCompleted: 3, totalStages: 3 } });
  await page.getByRole('heading', { name: 'Three ways to reach a prospect' }).waitFor();
  const agentsOwn = () => readFileSync(stored('/main.jsonl'), 'utf8');
  // What the last stage is answered.
  await expect.poll(agentsOwn).toContain('I can’t check any mailbox');
  // Each stage was put to the agent once, in this order.
  expect(agentsOwn().match(/\[PIPELINE:\w+\]/g)).toEqual([
    '[PIPELINE:RESEARCH]',
    '[PIPELINE:PERSONALIZE]',
    '[PIPELINE:DELIVERABILITY]',
  ]);
  // The agent's own record holds the stages, but the window shows neither their marks nor the last
  // answer.
  expect(await page.locator('body').innerText()).not.toMatch(/\[PIPELINE|mailbox/);
  expect(user.services.lines.join('\n')).not.toMatch(/POST \S*lead/);
});

test('what can’t be recorded is refused in a sentence, and the next event is taken', async () => {
  expect(await tell('task_due', { payload: undefined })).toEqual({
    success: false,
    error: 'The event needs a payload, even an empty one',
  });
  // The same kind of event with a payload is taken, so the refusal blocked nothing.
  expect(await tell('task_due', { companyName: 'After', payload: { task: 'Call' } })).toEqual({
    success: true,
  });
  await expect.poll(() => storyOf({ companyName: 'After' })).toContain('Task due: Call');
});

test('without the agent a pipeline tries its stand-in, then says what is wrong', async () => {
  const run = await user.page.evaluate(async () => {
    await window.api.disconnect();
    return window.api.alive.runPipeline('reply-handler', { replyContent: 'Hi' });
  });
  const result = { success: false, error: 'Not connected', stagesCompleted: 0, totalStages: 4 };
  // The outer success says that the call was answered; the inner result tells that the pipeline
  // failed before finishing any of its 4 stages.
  expect(run).toMatchObject({ success: true, result });
});
