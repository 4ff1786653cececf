// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import {
  buttonNamed,
  fakeBridge,
  mountSignedIn,
  press,
  Told,
  told,
  typeInto,
} from '../../app/page-fixture';
import { Follower } from '../data/follower';
import { DatasetView } from './dataset-view';

/** Shows a dataset whose changes are answered when `answer` is called. */
async function show() {
  type Refusal = { success: false; error: string };
  let answer = (_refusal?: Refusal) => {};
  // One promise serves every change, so a single call of answer releases all that wait.
  const late = new Promise<Refusal | undefined>((resolve) => {
    answer = resolve;
  });
  const apiProxy = async (method: string) => {
    // Reading is answered at once so that the view can load; anything else hangs until the test
    // decides.
    const refusal = method === 'GET' ? undefined : await late;
    const table = { id: 'd', name: 'Leads', status: 'completed' };
    const data = { table, columns: [], rows: [], total_rows: 0 };
    // Calling answer without a refusal means success.
    return refusal ?? { success: true as const, data };
  };
  fakeBridge({ tindral: { apiProxy } });
  const follower = new Follower();
  const nothing = () => {};
  mountSignedIn(
    <>
      <Told />
      <DatasetView
        datasetId="d"
        follower={follower}
        search=""
        onSearchChange={nothing}
        onOpenEntity={nothing}
      />
    </>,
  );
  // The button is there only once the dataset has loaded.
  await act(() => vi.waitUntil(() => buttonNamed('Find more')));
  await press('Find more');
  await press('Find 10 more');
  // Leaves the search for more rows unanswered behind its closed dialog, and then opens the other
  // one over it.
  await press('Close');
  await press('Add column');
  return { follower, answer };
}

test('a late answer leaves the dialog that is open now, with what was typed', async () => {
  const { follower, answer } = await show();
  const follow = vi.spyOn(follower, 'follow');
  const field = () => document.querySelector<HTMLInputElement>('[role=dialog] input');
  typeInto(field()!, 'Work e-');
  await act(async () => answer());
  // The follower is called when the late success is handled, so waiting for it keeps the check
  // below from passing too early.
  await act(() => vi.waitUntil(() => follow.mock.calls.length > 0));
  expect(field()?.value).toBe('Work e-');
});

test('a refusal that comes behind a closed dialog is told', async () => {
  const { answer } = await show();
  await act(async () => answer({ success: false, error: 'No credits left.' }));
  // The first sentence comes from notDone in useFindMore, the second from the refusal.
  expect(told()).toBe('The search for 10 more rows of “Leads” did not start. No credits left.');
});
