// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { buttonNamed, fakeBridge, mount, press, typeInto } from '../../app/page-fixture';
import { QueryProvider } from '../../app/queries';
import { UIProvider } from '../../app/ui-state';
import { Follower } from '../data/follower';
import { DatasetView } from './dataset-view';

/** Shows a dataset whose changes are answered when `answer` is called. */
async function show() {
  type Refusal = { success: false; error: string };
  let answer = (_refusal?: Refusal) => {};
  const late = new Promise<Refusal | undefined>((resolve) => {
    answer = resolve;
  });
  const apiProxy = async (method: string) => {
    const refusal = method === 'GET' ? undefined : await late;
    const table = { id: 'd', name: 'Leads', status: 'completed' };
    const data = { table, columns: [], rows: [], total_rows: 0 };
    return refusal ?? { success: true as const, data };
  };
  fakeBridge({ tindral: { apiProxy } });
  const follower = new Follower();
  const nothing = () => {};
  mount(
    <UIProvider user={{ id: 'maya', email: '' }} send={async () => true}>
      <QueryProvider>
        <DatasetView
          datasetId="d"
          follower={follower}
          search=""
          onSearchChange={nothing}
          onOpenEntity={nothing}
        />
      </QueryProvider>
    </UIProvider>,
  );
  await act(() => vi.waitUntil(() => buttonNamed('Find more')));
  await press('Find more');
  await press('Find 10 more');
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
  await act(() => vi.waitUntil(() => follow.mock.calls.length > 0));
  expect(field()?.value).toBe('Work e-');
});

test('a late refusal is told once the dialog that is open now is closed', async () => {
  const { answer } = await show();
  await act(async () => answer({ success: false, error: 'No credits left.' }));
  await press('Close');
  expect(document.body.textContent).toContain('Nothing could be added. No credits left.');
  await press('Dismiss');
  expect(document.body.textContent).not.toContain('No credits left.');
});
