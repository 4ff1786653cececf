// @vitest-environment happy-dom
import { focusManager } from '@tanstack/react-query';
import { act, useEffect } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { buttonNamed, fakeBridge, mount, press, Told, told } from '../../app/page-fixture';
import { QueryProvider } from '../../app/queries';
import { UIProvider, useUI } from '../../app/ui-state';
import { CampaignDetailView } from './campaign-detail-view';

/**
 * Renders nothing. The sidebar item is set in an effect because the state of a provider above must
 * not be changed while rendering.
 */
function ToCampaigns() {
  const { setActiveSidebarItem } = useUI();
  useEffect(() => setActiveSidebarItem('campaigns'), [setActiveSidebarItem]);
  return null;
}

/**
 * Shared by all tests, so show() resets it before each campaign is mounted.
 */
const onDeleted = vi.fn();

/** Whether the backend can't tell who waits for a message, nor the templates. */
let isBusy = false;

type Reply = { success: true; data: object } | { success: false; error: string };
/** Gives the backend's answer to the last change, which it takes its time for. */
let answer: (reply: Reply) => void;

/** Shows a campaign; `changes` are the requests that would change something. */
async function show(status: string, asked: string[] = [], content: object = { email_body: 'Hi' }) {
  // The array is returned while it is still being filled, so a test sees in it the changes that
  // are asked for later.
  const changes: string[] = [];
  const person = (id: string, name: string, state: string) => ({
    ...{ id, name, email: `${id}@example.com`, status: state },
  });
  const ada = person('ada', 'Ada', 'enrolled');
  const ben = person('ben', 'Ben', 'failed');
  const cleo = person('cleo', 'Cleo', 'completed');
  // Sixty people wait, though the recipients on show are just three; a count taken from the
  // visible rows would be wrong.
  const waiting = Array.from({ length: 60 }, (_, n) => ({ ...ada, id: `${n}` }));
  const answers: Record<string, object> = {
    '/campaigns/c': { id: 'c', name: 'Autumn', channel: 'email', status, ...content },
    '/campaigns/c/stats': { recipient_status: { enrolled: 1 } },
    '/campaigns/c/recipients': { recipients: [ada, ben, cleo], total: 61 },
  };
  const apiProxy = async (method: string, path: string) => {
    asked.push(path);
    // A change stays pending until the test calls answer(), which leaves time to click again or
    // close a dialog meanwhile. Each new change replaces answer, so only the latest can be
    // answered.
    if (method !== 'GET') {
      changes.push(`${method} ${path}`);
      return new Promise<Reply>((resolve) => {
        answer = resolve;
      });
    }
    // isBusy is read at each request, so a test can end the trouble halfway and try again. The
    // campaign itself still loads.
    if (isBusy && /status=enrolled|templates/.test(path)) {
      return { success: false as const, error: 'Busy' };
    }
    if (path.includes('status=enrolled')) {
      // Pages hold 40: offset 0 gives 40 people and offset 40 the last 20. Whoever stops after the
      // first page would miss a third of them.
      const offset = Number(new URLSearchParams(path.split('?')[1]).get('offset'));
      const recipients = waiting.slice(offset, offset + 40);
      return { success: true as const, data: { recipients, total: 60 } };
    }
    return { success: true as const, data: answers[path.split('?')[0]!] ?? {} };
  };
  fakeBridge({ tindral: { apiProxy } });
  onDeleted.mockReset();
  mount(
    <UIProvider user={{ id: 'maya', email: '' }} send={async () => true}>
      <ToCampaigns />
      <Told />
      <QueryProvider>
        <CampaignDetailView
          campaignId="c"
          onBack={undefined}
          onDeleted={onDeleted}
          onClose={undefined}
        />
      </QueryProvider>
    </UIProvider>,
  );
  // The delete button is there only once the campaign has loaded, so tests can press buttons right
  // after show().
  await act(() => vi.waitUntil(() => buttonNamed('Delete campaign')));
  return changes;
}

// "Activate" stands for two requests: a draft is executed, a paused campaign resumed.
test.each([
  ['draft', 'Activate', 'POST /campaigns/c/execute'],
  ['paused', 'Activate', 'POST /campaigns/c/resume'],
  ['active', 'Pause', 'POST /campaigns/c/pause'],
  ['active', 'Retry Ben', 'POST /campaigns/c/recipients/ben/retry'],
  ['active', 'Re-enroll Cleo', 'POST /campaigns/c/recipients/cleo/re-enroll'],
  ['active', 'Remove Ada', 'DELETE /campaigns/c/recipients/ada'],
])(
  'in a campaign that is %s, "%s" does that alone, however often it is clicked',
  async (status, label, change) => {
    const changes = await show(status);
    // The button is looked up once, so both clicks hit the same element even if its label changes
    // after the first.
    const found = buttonNamed(label)!;
    // Who can get the message still, or has it, must not get it twice.
    expect(buttonNamed('Retry Ada')).toBeUndefined();
    // The first request is still unanswered at the second click, which must not send another.
    for (let clicks = 0; clicks < 2; clicks++) await act(async () => found.click());
    expect(changes).toEqual([change]);
  },
);

test('before a start one reads how many wait for a message, not how many are on show', async () => {
  await show('draft');
  expect(document.querySelector('[role=status]')?.textContent).toContain('to 60 people');
});

test.each<[Reply, string]>([
  [{ success: true, data: {} }, '“Autumn” is deleted.'],
  [{ success: false, error: 'Not now.' }, '“Autumn” could not be deleted. Not now.'],
])('a campaign goes only after a second word, and once; a late %j is told', async (reply, news) => {
  // The fake clock also moves along with real time; otherwise the waiting in show() could stand
  // still.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers().restoreAllMocks());
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const changes = await show('draft');
  await press('Delete campaign');
  // The first press only opens the dialog.
  expect(changes).toEqual([]);
  await press('Delete');
  // The deletion is still unanswered after three seconds, and the dialog can be closed. Opening it
  // again and confirming must not send a second DELETE.
  await act(() => vi.advanceTimersByTimeAsync(3_000));
  await press('Close');
  await press('Delete campaign');
  await press('Delete');
  expect(changes).toEqual(['DELETE /campaigns/c']);
  await act(() => vi.advanceTimersByTimeAsync(3_000));
  await press('Close');
  // The answer arrives when no dialog is open to show it, so the news has to be told elsewhere in
  // the app.
  await act(async () => answer(reply));
  await act(() => vi.waitUntil(told));
  expect(told()).toBe(news);
  // The owner of the view hears of a deletion only if it succeeded; after a failure the campaign
  // stays open.
  expect(onDeleted.mock.calls.length > 0).toBe(reply.success);
});

test('a running campaign is asked twice a minute, less when the backend is in trouble, which is told once', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const asked: string[] = [];
  await show('active', asked);
  // Counts the requests for the campaign itself, not those for its stats or recipients, which have
  // longer paths.
  const askedIn = async (minutes: number) => {
    const before = asked.length;
    await act(() => vi.advanceTimersByTimeAsync(minutes * 60_000));
    return asked.slice(before).filter((path) => path === '/campaigns/c').length;
  };
  // Twice a minute for 10 minutes makes 20.
  expect(await askedIn(10)).toBe(20);
  // Without focus the polling stops. Setting undefined afterwards hands the question back to the
  // library's own detection.
  focusManager.setFocused(false);
  expect(await askedIn(10)).toBe(0);
  focusManager.setFocused(undefined);
  fakeBridge({
    tindral: {
      apiProxy: async (_, path) => {
        asked.push(path);
        return { success: false, status: 429 };
      },
    },
  });
  // Fewer than 7 instead of 20 shows that the pauses grow while requests fail, and the log is
  // written once for the whole spell.
  expect(await askedIn(10)).toBeLessThan(7);
  expect(log).toHaveBeenCalledOnce();
});

// The first campaign has no text of its own. The second has a body but no subject, which an email
// needs, so it depends on its template as well.
test.each([{}, { email_body: 'Hi' }])(
  'nobody is enrolled while the template is missing that has the rest of %j',
  async (own) => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    isBusy = true;
    // The flag outlives a test, so it is put back even if an expectation fails.
    onTestFinished(() => {
      isBusy = false;
    });
    await show('draft', [], { ...own, email_template_id: 't' });
    await press('Enroll');
    expect(document.body.textContent).toContain('message could not be loaded');
    expect(buttonNamed('Add Individual')).toBeUndefined();
  },
);

test('a campaign with its own text can enroll and start while the templates and its reach are missing', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  isBusy = true;
  await show('draft');
  // Not knowing how many people wait is no reason to block the start.
  expect(buttonNamed('Activate')!.disabled).toBe(false);
  await press('Enroll');
  expect(buttonNamed('Add Individual')).toBeDefined();
  // From here on the same requests succeed, so "Try again" brings the count that was missing.
  isBusy = false;
  await press('Try again');
  await act(() => vi.waitUntil(() => document.body.textContent?.includes('to 60 people')));
});
