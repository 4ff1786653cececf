// @vitest-environment happy-dom
import { act } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import {
  buttonNamed,
  fakeBridge,
  mount,
  press,
  Told,
  told,
  typeInto,
} from '../../app/page-fixture';
import { QueryProvider } from '../../app/queries';
import { UIProvider } from '../../app/ui-state';
import { AccountList } from './account-list';

// Page 3 always fails here, while the other pages answer with one account named after the page.
test('when a page can’t be had, another try leads back to the one before', async () => {
  const apiProxy = async (_method: string, path: string) => {
    const page = new URLSearchParams(path.split('?')[1]).get('page');
    if (page === '3') return { success: false as const, error: 'Busy' };
    const entities = [{ id: 'one', display_name: `On page ${page}`, entity_type: 'person' }];
    // The total has to span at least three pages, or the pager would offer no step from page 2 to
    // page 3.
    return { success: true as const, data: { entities, total_count: 100 } };
  };
  fakeBridge({ tindral: { apiProxy } });
  mount(
    <QueryProvider>
      <AccountList hidden={false} openId={undefined} onOpen={() => {}} />
    </QueryProvider>,
  );
  // Waits inside act, so that the state updates that bring the button are applied while polling.
  const see = (name: string) => act(() => vi.waitUntil(() => buttonNamed(name)));
  await see('Open On page 1');
  await press('Next page');
  await see('Open On page 2');
  await press('Next page');
  await see('Try again');
  // Nothing was loaded for page 3, so this press goes to the remembered page 2 instead of asking
  // for page 3 again.
  await press('Try again');
  await see('Open On page 2');
});

test.each([
  [
    { success: true as const, data: { id: 'ada', display_name: 'Ada' } },
    '“Ada” is in your accounts.',
  ],
  [{ success: false as const, error: 'Too busy.' }, '“Ada” could not be created. Too busy.'],
])(
  'whom the backend creates late need not be waited for, nor comes twice: %j',
  async (answer, news) => {
    // The faked clock also runs along with real time, so waits that the test doesn't advance by
    // hand still end.
    vi.useFakeTimers({ shouldAdvanceTime: true });
    onTestFinished(() => void vi.useRealTimers());
    // The refused case logs its error to the console, which would clutter the test output.
    vi.spyOn(console, 'error').mockImplementation(() => {});
    let send = () => {};
    // The executor runs at once, so send already resolves this promise by the time it is called.
    // Each creation waits on the same promise.
    const late = new Promise<typeof answer>((resolve) => {
      send = () => resolve(answer);
    });
    const creations: string[] = [];
    const apiProxy = async (method: string, path: string, body?: unknown) => {
      // Reads and event calls are answered right away; what remains is counted as a creation.
      if (method === 'GET' || path.includes('events')) return { success: true as const, data: {} };
      creations.push((body as { display_name: string }).display_name);
      return late;
    };
    fakeBridge({ tindral: { apiProxy } });
    const onOpen = vi.fn();
    mount(
      <QueryProvider>
        <UIProvider user={{ id: 'maya', email: '' }} send={async () => true}>
          <AccountList hidden={false} openId={undefined} onOpen={onOpen} />
          <Told />
        </UIProvider>
      </QueryProvider>,
    );
    const create = async (name: string) => {
      await press('Create a new account');
      typeInto(document.querySelector('[placeholder="First name"]')!, name);
      await press('Create account');
      // Pressed too early: the dialog is still locked, so the next line finds it open.
      await press('Close');
      expect(buttonNamed('Create account')).toBeDefined();
      // Long enough for the pending creation to count as late, which unlocks the dialog and lets
      // the second Close work.
      await act(() => vi.advanceTimersByTimeAsync(3_000));
      await press('Close');
      expect(buttonNamed('Create account')).toBeUndefined();
    };
    // The second Ada is submitted while the first is still unanswered, and must not add a request.
    for (const name of ['Bob', 'Ada', 'Ada']) await create(name);
    await act(async () => send());
    await act(() => vi.waitUntil(told));
    expect(told()).toBe(news);
    expect(creations).toEqual(['Bob', 'Ada']);
    // The dialog is gone when the answer comes, so the outcome is told as news and no account is
    // opened unasked.
    expect(onOpen).not.toHaveBeenCalled();
  },
);
