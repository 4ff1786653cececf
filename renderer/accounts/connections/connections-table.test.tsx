// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { fakeBridge, mountSignedIn } from '../../app/page-fixture';
import { ConnectionsTable } from './connections-table';

test('a connection goes after a second click that was meant', async () => {
  const apiProxy = vi.fn(async (_method: string, _path: string) => {
    const data = { connections: [{ id: 7, full_name: 'Ada' }], total: 1 };
    return { success: true as const, data };
  });
  fakeBridge({ tindral: { apiProxy } });
  const { container } = mountSignedIn(
    <ConnectionsTable onError={() => {}}>{null}</ConnectionsTable>,
  );
  // `detail` is the browser's count of clicks in quick succession: 1 for a single click, 2 for the
  // second half of a double click.
  const click = (detail: number) =>
    act(async () => {
      const event = new MouseEvent('click', { bubbles: true, detail });
      // The button is looked up anew for each click, because arming the row replaces the icon
      // button with the one that asks.
      container.querySelector('td button')!.dispatchEvent(event);
    });
  await act(() => vi.waitUntil(() => container.querySelector('td button')));
  const removals = () => apiProxy.mock.calls.filter(([method]) => method === 'DELETE');

  await click(1);
  await click(2);
  // The first click only armed the row and the second was ignored, which leaves it armed: one more
  // single click is enough.
  expect(removals()).toEqual([]);
  await click(1);
  expect(removals()).toEqual([['DELETE', '/user-network/connections/7', undefined]]);
});
