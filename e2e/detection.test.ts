import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { DEMO_USER } from '../standins/services/demo';
import { withUser } from './user';

const user = withUser();
const MINUTE = 60_000;

test('a card tells of the next call; one click joins and records it', async () => {
  letFirstCallBeginSoon();
  const opened = join(user.home, 'opened-outside');
  await user.open({ TINDRAL_OPEN_EXTERNAL_LOG: opened });
  // A call waits for nobody: the main screen isn't there yet when it begins.
  await user.services.addFault({ kind: 'server-error', path: '/rest/v1/*' });
  await user.signIn();

  // The calendar is first looked at half a minute after the start.
  await expect.poll(findCard, { timeout: MINUTE }).toBeDefined();
  const card = (await findCard())!;
  await card.getByRole('heading', { name: 'Call with Acme' }).waitFor();
  await card.getByRole('button', { name: 'Join & Record' }).click();
  await expect.poll(() => find('Recording')).toBeDefined();
  await user.services.clearFaults();
  // Sooner than by itself, unless that comes first.
  const tryAgain = user.page.getByRole('button', { name: 'Try again' });
  await tryAgain.click({ timeout: 5000 }).catch(() => {});

  await user.page.getByRole('button', { name: 'Stop recording' }).waitFor();
  expect(await find('Meeting detected')).toBeUndefined();
  await expect
    .poll(() => existsSync(opened) && readFileSync(opened, 'utf8'))
    .toBe('https://meet.google.com/acm-ecal-lnw\n');
  await user.page.getByRole('tab', { name: 'Notes', exact: true }).click();
  await user.page.getByRole('button', { name: /^Call with Acme/ }).waitFor();
});

const findCard = () => find('Meeting detected');

async function find(title: string) {
  for (const page of user.page.context().pages()) {
    // One that closes meanwhile has no title.
    if ((await page.title().catch(() => '')) === title) return page;
  }
  return undefined;
}

/** The demo calendar's first call begins about five minutes after it was first looked at. */
function letFirstCallBeginSoon() {
  const start = new Date(Date.now() + 2.25 * MINUTE).setSeconds(0, 0);
  const calendar = { added: [], first_seen: new Date(start - 5 * MINUTE), last_synced_at: null };
  writeFileSync(
    join(user.home, 'services', `calendar-${DEMO_USER.id}.json`),
    JSON.stringify(calendar),
  );
}
