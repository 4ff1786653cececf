// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { buttonNamed, fakeBridge, mount, press, typeInto } from '../../app/page-fixture';
import { QueryProvider } from '../../app/queries';
import { UIProvider } from '../../app/ui-state';
import { Follower } from '../data/follower';
import { DatasetView } from './dataset-view';

test('a late answer leaves the dialog that is open now, with what was typed', async () => {
  let answer = () => {};
  const started = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const apiProxy = async (method: string) => {
    if (method !== 'GET') await started;
    const table = { id: 'd', name: 'Leads', status: 'completed' };
    return { success: true as const, data: { table, columns: [], rows: [], total_rows: 0 } };
  };
  fakeBridge({ tindral: { apiProxy } });
  const follower = new Follower();
  const follow = vi.spyOn(follower, 'follow');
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
  const field = () => document.querySelector<HTMLInputElement>('[role=dialog] input');
  typeInto(field()!, 'Work e-');
  await act(async () => answer());
  await act(() => vi.waitUntil(() => follow.mock.calls.length > 0));
  expect(field()?.value).toBe('Work e-');
});
