// @vitest-environment happy-dom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { AuthStateChange, SignInState } from '../../../bridge/sign-in';
import type { UpdateStartupStatus } from '../../../bridge/updates';
import { fakeBridge, fakeEvent, mount } from '../page-fixture';
import { Root } from './root';

// Both screens are plain text here, so the container's text tells which one is drawn and with
// which props.
vi.mock('../../main-view', () => ({
  SignedInApp: ({ user }: { user: { email: string } }) => `chat of ${user.email}`,
}));
vi.mock('../../sign-in', () => ({
  LoginScreen: ({ wasRefused }: { wasRefused?: boolean }) =>
    wasRefused ? 'why to sign in again' : 'sign-in form',
}));

const ada = { id: 'u1', email: 'ada@example.com' };
const signIn = fakeEvent<AuthStateChange>();
const update = fakeEvent<UpdateStartupStatus>();
let answer: (state: SignInState) => void;

beforeEach(() => {
  vi.stubGlobal('matchMedia', () => new EventTarget());
  fakeBridge({
    auth: {
      // The answer stays pending until a test calls `answer`, which lets the test place reports
      // before or after it.
      isAuthenticated: () =>
        new Promise((resolve) => {
          answer = resolve;
        }),
      getUser: async () => ({ user: ada }),
      onAuthStateChange: signIn.subscribe,
    },
    updater: {
      // The hook ignores null, so only what a test sends through `update` moves the update screen.
      getStartupStatus: async () => null as never,
      onStartupStatus: update.subscribe,
    },
  });
});

async function open() {
  const { container } = mount(<Root />);
  const shows = (text: string) =>
    vi.waitFor(async () => {
      // Each try first lets React finish pending work, since lazy screens and transitions need
      // more than one turn.
      await act(async () => {});
      expect(container.textContent).toContain(text);
    }, 30_000);
  // Once the loading screen is up, the effects have run: `answer` is set and the reports have a
  // listener.
  await shows('Setting things up');
  return shows;
}

// The signed-in user is u1. A sign-out gives no id and the other case gives u2, so both differ
// from u1 and end the page.
test.each([{ authenticated: false }, { authenticated: true, user: { id: 'u2', email: 'ben' } }])(
  'the page of a user ends with them: %j',
  async (change) => {
    const reload = vi.spyOn(location, 'reload').mockReset();
    const shows = await open();
    answer({ authenticated: true });
    await shows('chat of ada@example.com');
    // The same id, u1, is no change of user, so the page stays.
    signIn.send({ authenticated: true, user: ada });
    expect(reload).not.toHaveBeenCalled();
    signIn.send(change);
    // No waiting is needed: `follow` draws the loading screen and calls reload within the event
    // itself.
    expect(reload).toHaveBeenCalled();
    // `follow` returns after the reload without storing the new state, so Ben's chat is never
    // drawn here.
    await shows('Setting things up');
  },
);

test('a sign-in that was refused leads to the form, which says so', async () => {
  const shows = await open();
  answer({ authenticated: false, refused: true });
  await shows('why to sign in again');
});

test('an unreachable service is said, and the window carries on when it answers', async () => {
  const shows = await open();
  answer({ authenticated: false, unreachable: true });
  await shows("We can't reach the sign-in service");
  await shows('Sign out');
  signIn.send({ authenticated: true, user: ada });
  await shows('chat of ada@example.com');
});

test('an answer that a later report has overtaken changes nothing', async () => {
  const shows = await open();
  signIn.send({ authenticated: true, user: ada });
  // The report came first, so this older answer is dropped. If it were followed, the missing id
  // would differ from u1 and reload the page.
  answer({ authenticated: false });
  await shows('chat of ada@example.com');
});

test('an update at start stands above everything else, and keeps its version on screen', async () => {
  const shows = await open();
  answer({ authenticated: true });
  await shows('chat of ada@example.com');
  update.send({ phase: 'downloading', version: '1.4.0' });
  // This report names no version, so 1.4.0 is kept from the one before and the text reads
  // "v1.4.0... 30%".
  update.send({ phase: 'downloading', percent: 30 });
  await shows('Updating to v1.4.0... 30%');
  update.send({ phase: 'not-available' });
  await shows('chat of ada@example.com');
});
