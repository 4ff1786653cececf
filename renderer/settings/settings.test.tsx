// @vitest-environment happy-dom
import { act, useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readAppSettings } from '../app/app-settings';
import { fakeBridge, mount, mountSignedIn, press, typeInto } from '../app/page-fixture';
import { useUIState } from '../app/ui-state';
import { GmailSection, GoogleCalendarSection } from './connections/google-section';
import { afterLogin, readLinkedInAccounts } from './connections/linkedin-accounts';
import { LinkedInDialog } from './connections/linkedin-dialog';
import { WhatsAppSection } from './connections/whatsapp-section';
import { DraftField } from './draft-field';
import { SettingsOverlay } from './overlay';
import { loadPreferences, savePreferences } from './preferences/agent-preferences';
import { LimitsTab } from './tabs/limits-tab';
import { NotificationsTab } from './tabs/notifications-tab';

// The tests move time on by hand, so a pause of 800 ms costs no real waiting.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Finds a field by the exact text of its label and follows the label's htmlFor to the input. The
 * input is returned so that a test can blur it or read its value later.
 */
function type(label: string, text: string) {
  const name = [...document.querySelectorAll('label')].find((it) => it.textContent === label)!;
  const input = document.getElementById(name.htmlFor) as HTMLInputElement;
  // Without the focus a later blur() would do nothing, and saving on leaving the field could not
  // be tested.
  act(() => input.focus());
  typeInto(input, text);
  return input;
}

/**
 * Stands in for a section that owns the value: it reports each save to the test and passes the
 * saved number back to the field, which then shows it.
 */
function Limit({ onSaved }: { onSaved: (value: number) => void }) {
  const [value, setValue] = useState(100);
  const onSave = (next: number) => {
    onSaved(next);
    setValue(next);
  };
  // An empty text parses to NaN and so becomes undefined, which means there is nothing to save
  // yet. The 0 of an emptied field comes from the emptied prop, not from here.
  const parse = (text: string) => Number.parseInt(text, 10) || undefined;
  return <DraftField label="Emails" type="number" emptied={0} {...{ value, parse, onSave }} />;
}

// Covers the three ways a draft gets saved. '', '1' and '15' are typed with no time between them,
// so the pause saves 15 alone; 150 is saved by the unmounting, before its pause is over.
test('a limit is saved after a pause, on leaving the field and when settings close', () => {
  const saved: number[] = [];
  const { unmount } = mount(<Limit onSaved={(value) => saved.push(value)} />);
  type('Emails', '');
  type('Emails', '1');
  type('Emails', '15');
  act(() => vi.advanceTimersByTime(800));
  expect(saved).toEqual([15]);
  const input = type('Emails', '');
  // The pause passes with the field empty and nothing new is saved: someone may just be about to
  // type another number. Only the blur settles it as 0.
  act(() => vi.advanceTimersByTime(800));
  expect(saved).toEqual([15]);
  act(() => input.blur());
  expect([saved.at(-1), input.value]).toEqual([0, '0']);
  type('Emails', '150');
  unmount();
  expect(saved).toEqual([15, 0, 150]);
});

// The profile has working hours switched on but neither limits nor hours, so the test also shows
// what the fields do about values that are missing.
test('what Settings show holds: no limit that was never saved, and no hours that end before they start', async () => {
  const saved: object[] = [];
  const outreach_settings = { workingHoursOnly: true };
  fakeBridge({
    user: {
      getProfile: async () =>
        ({ success: true, profile: { onboarding_data: { outreach_settings } } }) as never,
      updateOnboardingPrefs: async ({ outreach_settings: patch }) => {
        // Keeps each patch in the order it was sent, so the test can check both the contents and
        // the sequence of the saves.
        saved.push(patch!);
        return { success: true } as const;
      },
    },
  });
  mountSignedIn(<LimitsTab />);
  // Lets the profile arrive first; the fields are not there before the query has an answer.
  await act(() => vi.advanceTimersByTimeAsync(10));
  const fill = async (label: string, text: string) => {
    const input = type(label, text);
    await act(async () => input.blur());
    return input;
  };
  // The first number field is the one for LinkedIn. A cap that was never saved has to show as
  // empty, not as a default that looks like a saved one.
  expect(document.querySelector<HTMLInputElement>('input[type=number]')?.value).toBe('');
  await fill('Emails', '100');
  // 18:00 is not before the end that holds at this moment, so the field keeps the text, marks it
  // as invalid and sends nothing.
  const start = await fill('Start', '18:00');
  expect(start.getAttribute('aria-invalid')).toBe('true');
  await fill('End', '22:00');
  await act(() => vi.advanceTimersByTimeAsync(800));
  // The end goes out before the start, although it was typed later: only with 22:00 in force does
  // the waiting 18:00 become valid, and it is then saved without being typed again. Each patch
  // carries a single field.
  expect(saved).toEqual([
    { emailDailyLimit: 100 },
    { workingHoursEnd: '22:00' },
    { workingHoursStart: '18:00' },
  ]);
});

/**
 * Keeps the notices outside the tab, so they can still be read after the button has unmounted
 * LimitsTab.
 */
function LimitsAndNotice() {
  const [isOpen, setIsOpen] = useState(true);
  return (
    <>
      <button type="button" onClick={() => setIsOpen(!isOpen)}>
        Open or close
      </button>
      <output>{useUIState().notices.at(-1)?.text}</output>
      {isOpen && <LimitsTab />}
    </>
  );
}

// Closing the tab saves the draft of 150, and the refusal arrives when the tab's own banner is
// gone. The failure then has to turn up among the shared notices, with the name of the limit in
// it.
test('a limit that can’t be saved on closing is told of elsewhere', async () => {
  const updateOnboardingPrefs = async () => ({ success: false, error: 'Full' }) as const;
  const getProfile = async () => ({ success: true, profile: {} }) as never;
  fakeBridge({ user: { getProfile, updateOnboardingPrefs } });
  mountSignedIn(<LimitsAndNotice />);
  await act(() => vi.advanceTimersByTimeAsync(10));
  type('Emails', '150');
  await press('Open or close');
  expect(document.querySelector('output')?.textContent).toContain(
    'Your daily limit for e-mails was not saved',
  );
});

test('a limit typed while the profile is read again holds, without a warning', async () => {
  const getProfile = vi.fn(async () => ({ success: true, profile: {} }) as never);
  // The save never gets an answer, so the field has to hold the typed value by itself for the
  // whole test.
  const updateOnboardingPrefs = () => new Promise<never>(() => {});
  fakeBridge({ user: { getProfile, updateOnboardingPrefs } });
  mountSignedIn(<LimitsAndNotice />);
  await act(() => vi.advanceTimersByTimeAsync(10));
  // From here on a read of the profile stays pending. Closing and opening the tab starts the
  // second read, and 60 is typed while that one is still under way.
  getProfile.mockReturnValue(new Promise<never>(() => {}));
  await press('Open or close');
  await press('Open or close');
  expect(getProfile).toHaveBeenCalledTimes(2);
  const input = type('Emails', '60');
  await act(async () => input.blur());
  await act(() => vi.advanceTimersByTimeAsync(10));
  // The value from before must not come back over the typed 60, neither while the read is pending
  // nor while the save is.
  expect(input.value).toBe('60');
  expect(document.body.textContent).not.toContain('This is how it was before');
});

// The profile starts at 50, then 60 and 70 are sent. With both refused the field returns to 50;
// with only the first saved it shows 60, so a refused 70 must not fall back to 50; with only the
// second saved it shows 70, so the late refusal of 60 must not undo it.
test.each([
  [[false, false], '50'],
  [[true, false], '60'],
  [[false, true], '70'],
])('two quick changes of a limit, saved %j, leave what the profile holds', async (saved, shown) => {
  const answers: (() => void)[] = [];
  const updateOnboardingPrefs = () =>
    new Promise<never>((resolve) => {
      // The length is read before the push, so the first request takes saved[0] and the second
      // saved[1]. The answer waits in the list until the test releases it.
      const success = saved[answers.length];
      answers.push(() => resolve({ success, error: 'Full' } as never));
    });
  const getProfile = async () =>
    ({
      success: true,
      profile: { onboarding_data: { outreach_settings: { emailDailyLimit: 50 } } },
    }) as never;
  fakeBridge({ user: { getProfile, updateOnboardingPrefs } });
  mountSignedIn(<LimitsAndNotice />);
  await act(() => vi.advanceTimersByTimeAsync(10));
  for (const text of ['60', '70']) {
    const input = type('Emails', text);
    // Leaving the field saves at once, so the two changes follow each other without the pause and
    // before the first has an answer.
    await act(async () => {
      input.focus();
      input.blur();
    });
  }
  // Answers are released one by one in the order of the requests, with a little time after each
  // for what follows from it.
  for (const index of [0, 1]) {
    await act(async () => answers[index]!());
    await act(() => vi.advanceTimersByTimeAsync(10));
  }
  // The field for e-mails is the last of the number fields, after the one for LinkedIn.
  const fields = [...document.querySelectorAll<HTMLInputElement>('input[type=number]')];
  expect(fields.at(-1)?.value).toBe(shown);
});

// The third case sets the order of the checks: a message that speaks of verification counts for
// more than a token in the same answer. The last shows that a missing answer is a refusal with a
// reason of its own, not a crash.
test.each([
  [{ login_token: 'x' }, { kind: 'linked' }],
  [{ status: 'verification_required' }, { kind: 'verify' }],
  [{ login_token: 'x', message: 'Verification needed' }, { kind: 'verify' }],
  [{ message: 'Wrong password' }, { kind: 'refused', why: 'Wrong password' }],
  [null, { kind: 'refused', why: 'Login failed' }],
])('LinkedIn answers %j: %j', (answer, step) => {
  expect(afterLogin(answer)).toEqual(step);
});

// Of the three entries, '?' is no account and is dropped. The other two stay although their
// token_status is a number, and count as connected.
test('one odd field costs nothing else, and an answer in another form is told in words', () => {
  const ada = { id: 1, display_name: 'Ada', is_active: true, token_status: 7 };
  const accounts = readLinkedInAccounts({ connections: ['?', ada, { ...ada, id: 2 }] });
  expect(accounts.map(({ name, status }) => [name, status])).toEqual([
    ['Ada', 'connected'],
    ['Ada', 'connected'],
  ]);
  // A whole answer that is not an object, such as an HTML page, has to throw. An empty list would
  // look as if no account were linked.
  expect(() => readLinkedInAccounts('<html>')).toThrow(/^The answer could not be read/);
});

// Success can be reported by the dialog's own timer or by closing it. The test closes first and
// then lets 2 seconds pass, so a timer left running would show up as a second call.
test('a linked account is reported once, also when the window is closed at once', async () => {
  const apiProxy = vi.fn().mockResolvedValue({ success: true, data: { login_token: 'x' } });
  fakeBridge({ tindral: { apiProxy } });
  const onConnected = vi.fn();
  const onClose = vi.fn();
  mountSignedIn(<LinkedInDialog open email="ada@example.com" {...{ onClose, onConnected }} />);
  type('Password', 'secret');
  await press('Connect LinkedIn');
  expect(document.body.textContent).toContain('LinkedIn Connected!');
  await press('Close');
  act(() => vi.advanceTimersByTime(2_000));
  expect(onConnected).toHaveBeenCalledOnce();
  expect(onClose).toHaveBeenCalledOnce();
});

/**
 * The dialog stays mounted and only its open prop changes, so an answer can still reach it after
 * closing. The output joins text and reason, which lets the test compare whole messages.
 */
function LinkedInAndNotice() {
  const [isOpen, setIsOpen] = useState(false);
  const close = () => setIsOpen(false);
  return (
    <>
      <button type="button" onClick={() => setIsOpen(true)}>
        Open
      </button>
      <output>{useUIState().notices.map(({ text, reason }) => `${text} ${reason}`)}</output>
      <LinkedInDialog
        open={isOpen}
        email="ada@example.com"
        onClose={close}
        onConnected={() => {}}
      />
    </>
  );
}

// Three rounds of opening, connecting and closing, each closed before its answer is there. The
// first two leave a notice, the second in place of the first, and the success of the third takes
// it away.
test('a LinkedIn sign-in that came to nothing after its window was closed is told until it works', async () => {
  const answers = [
    { message: 'Wrong password' },
    { status: 'verification_required' },
    { login_token: 'x' },
  ];
  const apiProxy = async () => {
    // The second of delay leaves room to press Close first. The answer is taken from the list only
    // afterwards, so the loop ends once the third round has been answered.
    await new Promise((resolve) => setTimeout(resolve, 1_000));
    return { success: true, data: answers.shift() } as const;
  };
  fakeBridge({ tindral: { apiProxy } });
  mountSignedIn(<LinkedInAndNotice />);
  const told: (string | null)[] = [];
  while (answers.length > 0) {
    await press('Open');
    type('Password', 'secret');
    await press('Connect LinkedIn');
    await press('Close');
    await act(() => vi.advanceTimersByTimeAsync(1_000));
    told.push(document.querySelector('output')!.textContent);
  }
  expect(told).toEqual([
    'ada@example.com is not connected to LinkedIn. Wrong password',
    'ada@example.com is not connected to LinkedIn. LinkedIn asks for a code: please connect again.',
    '',
  ]);
});

// The reason has to move from the dialog to the section, or it would be lost on closing. It goes
// again when a new attempt starts.
test('why WhatsApp could not be linked stays on show once its window is closed', async () => {
  const getStatus = async () => ({ known: true, linked: false }) as never;
  const loginStart = vi.fn(async () => ({ success: false, error: 'The phone is busy' }) as const);
  fakeBridge({ whatsapp: { getStatus, loginStart } });
  const { container } = mountSignedIn(<WhatsAppSection />);
  await act(() => vi.advanceTimersByTimeAsync(10));
  await press('Connect WhatsApp');
  await press('Close');
  expect(container.textContent).toContain('The phone is busy');
  // The second attempt never gets an answer, so it must be the start of it, not its outcome, that
  // removes the old reason.
  loginStart.mockReturnValue(new Promise(() => {}));
  await press('Connect WhatsApp');
  expect(container.textContent).not.toContain('The phone is busy');
});

// A failed read has to reject. Were it taken for an empty profile, the form would show blanks, and
// saving them could overwrite what is stored.
test('preferences that could not be read are not taken for empty ones, and only changes are sent', async () => {
  const getProfile = vi.fn().mockResolvedValue({ success: false, error: 'fetch failed' });
  const updateOnboardingPrefs = vi.fn().mockResolvedValue({ success: true });
  const getOnboardingPrefs = async () => ({ success: true, prefs: null }) as const;
  fakeBridge({ user: { getProfile, updateOnboardingPrefs, getOnboardingPrefs } });
  await expect(loadPreferences()).rejects.toThrow('fetch failed');

  // The name is null here, so the one handed to loadPreferences fills in. The stored 'find-people'
  // comes back as the label 'Find People', and the fields that are absent get their defaults.
  getProfile.mockResolvedValue({
    success: true,
    profile: { display_name: null, role: 'Founder', primary_goal: 'find-people' },
  });
  expect(await loadPreferences('Ada')).toEqual({
    name: 'Ada',
    role: 'Founder',
    primaryGoal: 'Find People',
    autonomyLevel: 'balanced',
    companyWebsite: '',
  });
  // Texts are trimmed before they are sent, and one that is only spaces becomes null, which
  // empties the field. The three preferences left out of the call are left out of the request too.
  await savePreferences({ role: ' ', name: ' Ada ' });
  expect(updateOnboardingPrefs).toHaveBeenCalledWith({ role: null, name: 'Ada' });
});

/**
 * Owns the open tab, as the settings panel does, but starts at the account, where the preferences
 * are.
 */
function Overlay() {
  const [tab, setTab] = useState('account');
  return <SettingsOverlay tab={tab} onTab={setTab} signOut={async () => {}} />;
}

// Going to another tab takes the form off the page, so the draft has to live above the tabs. The
// refusal afterwards must not reset it to the stored 'Ada' either.
test('what was typed for the agent outlives a look at another tab, and a refusal', async () => {
  const updateOnboardingPrefs = async () => ({ success: false, error: 'Full' }) as const;
  const getOnboardingPrefs = async () => ({ success: true, prefs: { name: 'Ada' } }) as never;
  const getWebUrl = async () => 'https://tindral.example';
  fakeBridge({ user: { updateOnboardingPrefs, getOnboardingPrefs }, getWebUrl });
  mountSignedIn(<Overlay />);
  await act(() => vi.advanceTimersByTimeAsync(10));
  type('Your name', 'Ada Moreau');
  const goTo = async (name: string) => {
    const tabs = [...document.querySelectorAll<HTMLElement>('[role=tab]')];
    const tab = tabs.find(({ textContent }) => textContent === name)!;
    // A bare click() sends no mousedown, so both are sent, as in a real press: the tab may be
    // chosen on either of them.
    await act(async () => tab.dispatchEvent(new MouseEvent('mousedown', { bubbles: true })));
    await act(async () => tab.click());
  };
  await goTo('Browsers');
  expect(document.body.textContent).toContain('coming soon');
  await goTo('Account');
  await press('Save preferences');
  expect(document.body.textContent).toContain('Full');
  expect(document.body.textContent).not.toContain('Preferences saved');
  // What is typed into an input is not part of the page's textContent, so the values are read one
  // by one.
  const values = [...document.querySelectorAll('input')].map(({ value }) => value);
  expect(values).toContain('Ada Moreau');
});

// Each switch changes one field of the same settings. If the second worked from settings read
// before the first, it would turn the first one back on.
test('two switches one after the other are both kept', async () => {
  fakeBridge({ notifications: { configure: () => {} } });
  mountSignedIn(<NotificationsTab />);
  const switches = [...document.querySelectorAll<HTMLElement>('[role=switch]')];
  // The first two are the switches for desktop notifications and for sound. Both begin switched
  // on, so a click on each leaves false, while notifyOnError is not touched.
  for (const one of switches.slice(0, 2)) await act(async () => one.click());
  expect(readAppSettings('ada')).toMatchObject({
    desktopNotifications: false,
    soundEnabled: false,
    notifyOnError: true,
  });
});

// Both sections get the same account with the same id, so only the path tells which service is
// asked to let go of it.
test.each([
  [GmailSection, 'DELETE /gmail/disconnect/7'],
  [GoogleCalendarSection, 'DELETE /google/calendar/disconnect/7'],
])(
  'a Google account that has expired can be disconnected, from its own service',
  async (Section, request) => {
    const changes: string[] = [];
    const lapsed = { id: 7, email: 'ada@example.com', token_status: 'expired' };
    const apiProxy = async (method: string, path: string) => {
      // Reading the list is a GET and is not recorded, so changes holds nothing but requests that
      // alter something.
      if (method !== 'GET') changes.push(`${method} ${path}`);
      return { success: true, data: { connections: [lapsed] } };
    };
    fakeBridge({ tindral: { apiProxy } });
    mountSignedIn(<Section />);
    await act(() => vi.advanceTimersByTimeAsync(10));
    await press('Disconnect');
    // The button in the section and the one that confirms share the text 'Disconnect', so the
    // second is looked for inside the dialog only.
    const question = document.querySelector('[role=alertdialog]')!;
    const confirm = [...question.querySelectorAll('button')].find(
      ({ textContent }) => textContent === 'Disconnect',
    )!;
    await act(async () => confirm.click());
    expect(changes).toEqual([request]);
  },
);
