import { readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { withUser } from './user';

const user = withUser();
const stateDir = () => join(user.home, '.tindral');
const aboutTheUser = () => readFileSync(join(stateDir(), 'agents/main/agent/USER.md'), 'utf8');
const ownKey = `sk-ant-${'mine'.repeat(10)}`;
const filesWithKey = () =>
  readdirSync(user.home, { recursive: true, encoding: 'utf8' })
    .map((name) => join(user.home, name))
    .filter((file) => statSync(file, { throwIfNoEntry: false })?.isFile())
    .filter((file) => textOf(file).includes(ownKey));
/** A browser's file may vanish at any moment. */
const textOf = (file: string) => {
  try {
    return readFileSync(file, 'latin1');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return '';
    throw error;
  }
};
const startsOfGateway = () => user.application.log().split('Gateway ready').length - 1;

/** What the agent and its scripts reach the backend with. */
const readAgentEnv = (): Record<string, string> =>
  JSON.parse(readFileSync(join(stateDir(), 'moltbot.json'), 'utf8')).env;
async function askAs({
  TINDRAL_BACKEND_URL: url,
  TINDRAL_PROXY_SECRET: secret,
}: NodeJS.ProcessEnv) {
  const headers = { authorization: `Bearer ${secret}` };
  return (await fetch(`${url}/users/profile/complete`, { headers })).status;
}

const isLinked = () =>
  user.page.evaluate(async () => (await window.api.whatsapp.getStatus()).linked);
const ownSkills = () =>
  user.page.evaluate(async () =>
    (await window.api.skills.list())
      .filter(({ author }) => author === 'user')
      .map(({ name }) => name),
  );
const routines = () =>
  user.page.evaluate(async () => (await window.api.cron.list()).map(({ name }) => name));
const routineHistory = () =>
  user.page.evaluate(async () =>
    (await window.api.cron.getHistory()).map(({ routineName }) => routineName),
  );
const nameInProfile = () =>
  user.page.evaluate(async () => (await window.api.user.getProfile()).profile?.display_name);
const dealWithAcme = () =>
  user.page.evaluate(async () => {
    const answer = await window.api.alive.getDealContext({ companyName: 'Acme' });
    return answer.success ? answer.context : answer.error;
  });
/** The outcomes on record once another one is. */
async function logOutcome(persona: string): Promise<string[]> {
  await user.page.evaluate(
    (persona) =>
      window.api.alive.logOutcome({
        actionType: 'email_sent',
        outcome: 'no_reply',
        context: { persona },
      }),
    persona,
  );
  const file = join(user.home, '.config/Tindral Assistant/outcome-logs.json');
  return JSON.parse(readFileSync(file, 'utf8')).map(
    (log: { context: { persona: string } }) => log.context.persona,
  );
}
const whenConnected = () =>
  expect
    .poll(() => user.page.evaluate(async () => (await window.api.whatsapp.getStatus()).known))
    .toBe(true);

test("the next user of the machine finds neither the last one's key nor their agent", async () => {
  await user.open({ MOLTBOT_FAULTS: JSON.stringify({ whatsappLinksAfterMs: 100 }) });
  await user.page.evaluate(() => window.api.auth.login('demo@tindral.local', 'tindral-demo'));
  const name = /\*\*Name:\*\* (.*)/.exec(aboutTheUser())![1]!;

  const setKey = (apiKey: string) =>
    user.page.evaluate((apiKey) => window.api.byok.setConfig({ enabled: true, apiKey }), apiKey);
  expect(await setKey('no key')).toMatchObject({ success: false });
  expect(filesWithKey()).toEqual([]);
  const before = startsOfGateway();
  expect(await setKey(ownKey)).toEqual({ success: true });
  expect(startsOfGateway()).toBeGreaterThan(before);
  expect(filesWithKey()).toEqual([expect.stringMatching(/auth-profiles.json$/)]);

  const profile = await user.page.evaluate(async () => {
    await window.api.user.updateProfile({ onboarding_completed: false });
    return (await window.api.user.getProfile()).profile;
  });
  expect(profile).toMatchObject({ onboarding_completed: true });

  const skill = { name: 'Mine', description: '', category: 'Custom', instructions: 'Do it' };
  await user.page.evaluate((skill) => window.api.skills.create(skill), skill);
  await user.page.evaluate(() => window.api.cron.createFromNL('every day at 8 check my deals'));
  const own = await routines();
  expect(own).toContain('My Deals');
  await user.page.evaluate(() => {
    const about = { id: 'e', type: 'deal_created', source: 'test', companyName: 'Acme' };
    return window.api.alive.processEvent({ ...about, timestamp: new Date(), payload: {} });
  });
  await expect.poll(dealWithAcme).toContain('New deal created');
  expect(await logOutcome('CTO')).toEqual(['CTO']);
  await whenConnected();
  await user.page.evaluate(async () => {
    const [routine] = await window.api.cron.list();
    await window.api.cron.runNow(routine!.id);
  });
  await expect.poll(routineHistory, { timeout: 15_000 }).toEqual(own);
  await user.page.evaluate(() => window.api.whatsapp.loginStart());
  await user.page.evaluate(() => window.api.whatsapp.loginWait());
  expect(await isLinked()).toBe(true);

  const cookie = { name: 'account', value: 'mine', url: 'https://accounts.example' };
  await user.page.context().addCookies([cookie]);
  const consent = user.page.context().waitForEvent('page');
  await user.page.evaluate(() => window.api.gmail.connect());
  await user.signOut();
  expect(await user.page.evaluate(() => window.api.byok.getConfig())).toMatchObject({
    enabled: false,
    hasKey: false,
  });
  await expect.poll(filesWithKey).toEqual([]);

  await user.signUp('ben@example.com', 'Ben');
  expect(aboutTheUser()).toContain('**Name:** Ben');
  expect(aboutTheUser()).not.toContain(name);
  await whenConnected();
  expect(await isLinked()).toBe(false);
  expect([await ownSkills(), await routines(), await routineHistory()]).toEqual([[], [], []]);
  expect(await dealWithAcme()).toBe('');
  expect(await logOutcome('CFO')).toEqual(['CFO']);
  expect(await user.page.context().cookies(cookie.url)).toEqual([]);
  await expect.poll(async () => (await consent).isClosed()).toBe(true);

  await user.signOut();
  await user.page.evaluate(() => window.api.auth.login('demo@tindral.local', 'tindral-demo'));
  await whenConnected();
  expect(await isLinked()).toBe(true);
  expect([await ownSkills(), await routines()]).toEqual([['Mine'], own]);
  expect(await dealWithAcme()).toContain('New deal created');
});

test("an agent that can't be handed over stays down, and the screen says why", async () => {
  const { page, services } = user;
  const { id } = (await page.evaluate(() => window.api.auth.getUser())).user!;
  const lastAgent = readAgentEnv();
  expect(await askAs(lastAgent)).toBe(200);
  const path = '/api/v1/users/profile/complete';
  await services.addFault({ kind: 'unauthorized', path, delayMs: 5_000, count: 1 });
  const late = askAs(lastAgent);
  await user.signOut();
  const obstacle = join(stateDir(), 'users', id);
  writeFileSync(obstacle, 'no folder');
  await user.signUp('cleo@example.com', 'Cleo');
  await page.getByText('Somebody else used Tindral on this computer before').waitFor();
  expect(await page.evaluate(() => window.api.isGatewayReady())).toBe(false);
  expect(await page.evaluate(() => window.api.connect())).toMatchObject({ success: false });
  // What the last user's agent left running does nothing in the next one's name.
  expect(await askAs(lastAgent)).toBe(401);
  // Nor does a late refusal of the last user's token sign the next one out.
  expect(await late).toBe(401);
  expect(await page.evaluate(() => window.api.auth.isAuthenticated())).toEqual({
    authenticated: true,
  });

  rmSync(obstacle);
  await page.getByRole('button', { name: 'Try again' }).click();
  await whenConnected();
  expect(aboutTheUser()).toContain('**Name:** Cleo');
  expect(await askAs(lastAgent)).toBe(403);
  expect(await askAs(readAgentEnv())).toBe(200);
  expect(await ownSkills()).toEqual([]);
});

test('who signs out while still being signed in stays signed out', async () => {
  const { page, services } = user;
  await user.signOut();
  await services.addFault({ kind: 'slow', path: '/api/v1/users/profile/complete', delayMs: 1_000 });
  const result = await page.evaluate(async () => {
    const login = window.api.auth.login('demo@tindral.local', 'tindral-demo');
    while (!(await window.api.auth.isAuthenticated()).authenticated);
    await window.api.auth.logout();
    return login;
  });
  expect(result).toMatchObject({ success: false });
  await page.getByRole('button', { name: 'Sign in with email' }).waitFor();
  await services.clearFaults();
});

test('nothing that one user has begun is finished in the name of the next', async () => {
  const { page, services } = user;
  const pages = page.context().pages().length;
  await user.signIn('cleo@example.com', 'long enough');
  // From here on it is her page.
  await page.getByPlaceholder('Work email').waitFor({ state: 'detached' });
  await whenConnected();
  await services.addFault({ kind: 'slow', path: '/rest/v1/*', delayMs: 1_000, count: 2 });
  await services.addFault({ kind: 'slow', path: '/api/v1/gmail/auth-url', delayMs: 1_000 });
  await page.evaluate(() => {
    const { gmail, user } = window.api;
    void gmail.connect();
    const rename = () => user.updateProfile({ display_name: 'Cleo' });
    // The second waits its turn in the main process, the third in the page.
    void Promise.all([rename(), rename()]).then(rename);
  });
  await user.signOut();

  // Maya, overtaken by Ben while her profile is on its way and a message waits for her agent.
  await services.addFault({
    kind: 'slow',
    path: '/api/v1/users/profile/complete',
    delayMs: 5_000,
    count: 1,
  });
  const overtaken = await page.evaluate(async () => {
    const { auth, sendMessage } = window.api;
    const login = auth.login('demo@tindral.local', 'tindral-demo');
    while (!(await auth.isAuthenticated()).authenticated);
    const message = sendMessage('For Maya alone', 'task-1');
    await auth.login('ben@example.com', 'long enough');
    await message;
    return login;
  });
  expect(overtaken).toMatchObject({ success: false });
  await whenConnected();
  await expect.poll(aboutTheUser).toContain('**Name:** Ben');
  expect(await nameInProfile()).not.toBe('Cleo');
  expect(page.context().pages()).toHaveLength(pages);
  const agent = join(stateDir(), 'agents');
  const files = readdirSync(agent, { recursive: true, encoding: 'utf8' })
    .map((name) => join(agent, name))
    .filter((file) => statSync(file).isFile());
  expect(files.filter((file) => /Maya|Cleo/.test(textOf(file)))).toEqual([]);
  expect([await dealWithAcme(), await routineHistory()]).toEqual(['', []]);
  await services.clearFaults();
  await user.signOut();
  await page.evaluate(() => window.api.auth.login('demo@tindral.local', 'tindral-demo'));
  expect(await nameInProfile()).not.toBe('Cleo');
});

test('a sign-in that the backend takes no more ends with its recording, and the screen says so', async () => {
  const { page, services } = user;
  await whenConnected();
  const isRecording = () =>
    page.evaluate(async () => (await window.api.meetings.recording.state()).isRecording);
  const widget = page.context().waitForEvent('page');
  await page.evaluate(async () => {
    await window.api.meetings.recording.start(crypto.randomUUID(), { title: 'Call' });
    await window.api.meetings.recording.showWidget();
  });
  expect(await isRecording()).toBe(true);
  // While the sign-in service is away, nobody knows whether the sign-in is really over.
  await services.addFault({ kind: 'server-error', path: '/auth/v1/token' });
  await services.addFault({ kind: 'unauthorized', path: '/api/v1/users/profile/complete' });
  expect(await askAs(readAgentEnv())).toBe(401);
  expect(await isRecording()).toBe(true);
  await services.clearFaults();
  await services.addFault({ kind: 'unauthorized', path: '/api/v1/users/profile/complete' });
  expect(await askAs(readAgentEnv())).toBe(401);
  await page.getByText('Your session has ended').waitFor();
  await services.clearFaults();
  expect(await isRecording()).toBe(false);
  await expect.poll(async () => (await widget).isClosed()).toBe(true);
});
