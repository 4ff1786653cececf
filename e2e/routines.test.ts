import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { withUser } from './user';

const user = withUser();
const { button, replies } = user;

/** What the gateway would run by itself. */
const jobs = (): unknown[] =>
  JSON.parse(readFileSync(join(user.home, '.tindral/cron/jobs.json'), 'utf8'));

async function openSchedule() {
  await user.goTo('Skills');
  await user.page.getByRole('tab', { name: 'Scheduled' }).click();
}

beforeAll(async () => {
  await user.open();
  await user.signIn();
});

test('a skill put on the schedule and run at once tells what it found in its conversation', async () => {
  await openSchedule();
  await button('Schedule a skill').click();
  await button('Schedule').click();
  await user.page.getByText(/^Daily at 8:00 AM · next run/).waitFor();
  await button('Run Morning Briefing now').click();
  await user.page.getByText(/^Done today/).waitFor();
  await button('Open Morning Briefing').click();
  await replies().getByText('Here is your briefing').waitFor();
  await expect.poll(jobs).toHaveLength(1);
});

test('a routine whose time has come speaks by itself, and its notification opens it', async () => {
  await user.quit();
  // A desktop where every notification is chosen at once.
  const desktop = join(user.home, 'bin');
  mkdirSync(desktop);
  writeFileSync(join(desktop, 'notify-send'), '#!/bin/sh\necho default\n', { mode: 0o755 });
  await user.open({
    PATH: `${desktop}${delimiter}${process.env.PATH}`,
    SHELL: '',
    // A minute is full soon after the start.
    MOLTBOT_FAULTS: JSON.stringify({ clock: '2026-03-06T07:59:52Z' }),
  });
  await button('Chat').waitFor();
  await user.page.evaluate(() => window.api.cron.createFromNL('every 1 minute check my accounts'));
  await replies().getByText('This routine says: my accounts').waitFor({ timeout: 80_000 });
});

test('what is removed never runs again', async () => {
  // A routine goes with its skill.
  await user.page.evaluate(async () => {
    const { skills, cron } = window.api;
    const texts = { name: 'Mine', description: '', category: 'Custom', instructions: 'Do it' };
    const made = await skills.create(texts);
    if (!made.success) throw new Error(made.error);
    const { id: skillId } = made.data;
    await cron.create({ name: 'Mine', prompt: 'Do it', schedule: { type: 'daily' }, skillId });
    await skills.delete(skillId);
  });
  await openSchedule();
  for (const name of ['Morning Briefing', 'My Accounts']) {
    await button(`Remove ${name}`).click();
    await button('Remove').click();
    await button(`Remove ${name}`).waitFor({ state: 'detached' });
  }
  await expect.poll(jobs).toEqual([]);
  await user.quit();
  await user.open();
  await openSchedule();
  await user.page.getByText('Nothing runs on a schedule yet').waitFor();
  expect(jobs()).toEqual([]);
});
