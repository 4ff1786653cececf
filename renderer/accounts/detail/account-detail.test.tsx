// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { buttonNamed, fakeBridge, mount, press, Told, told } from '../../app/page-fixture';
import { QueryProvider } from '../../app/queries';
import { UIProvider } from '../../app/ui-state';
import { AccountDetail } from './account-detail';

// The title of a row says whether the request succeeds. The rest is the tab that should be chosen
// afterwards and the news that should be told: success moves to Activity and says nothing, failure
// stays on Overview and speaks.
test.each([
  ['arrives', true, 'Activity', ''],
  ['fails', false, 'Overview', 'What you noted about Ada could not be logged.'],
])('what is logged and %s late is told, and leaves the next entry open', async (...given) => {
  const [, success, tab, news] = given;
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // A promise runs its executor at once, so by the time the test calls answer it is already the
  // resolver.
  let answer = () => {};
  const logged = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const account = { id: 'ada', display_name: 'Ada', entity_type: 'person', identifiers: [] };
  // Reads are answered at once with the same account, while a POST waits until the test lets it
  // go.
  const apiProxy = async (method: string) => {
    if (method === 'POST') await logged;
    if (method === 'POST' && !success) return { success, error: 'Busy' };
    return { success: true as const, data: account };
  };
  fakeBridge({ tindral: { apiProxy } });
  mount(
    <UIProvider user={{ id: 'maya', email: '' }} send={async () => true}>
      <QueryProvider>
        <AccountDetail accountId="ada" onBack={() => {}} />
      </QueryProvider>
      <Told />
    </UIProvider>,
  );
  const openLog = async () => {
    await act(() => vi.waitUntil(() => buttonNamed('Log interaction')));
    await press('Log interaction');
  };
  const chosenTab = () => document.querySelector('[role=tab][aria-selected=true]')?.textContent;

  // The order matters: the first entry is sent and its dialog closed while the POST still hangs,
  // then a second dialog is opened. Only then does the answer come, and the last line checks that
  // it did not close the newer dialog.
  await openLog();
  await press('Note');
  await press('Log interaction');
  await press('Close');
  await openLog();
  await act(async () => answer());
  await act(() => vi.waitUntil(() => chosenTab() === tab && told() === news));
  expect(document.querySelector('[role=dialog]')).not.toBeNull();
});
