// @vitest-environment happy-dom
import { act } from 'react';
import { test, vi } from 'vitest';
import { buttonNamed, fakeBridge, mount, press } from '../../app/page-fixture';
import { QueryProvider } from '../../app/queries';
import { AccountList } from './account-list';

test('when a page can’t be had, another try leads back to the one before', async () => {
  const apiProxy = async (_method: string, path: string) => {
    const page = new URLSearchParams(path.split('?')[1]).get('page');
    if (page === '3') return { success: false as const, error: 'Busy' };
    const entities = [{ id: 'one', display_name: `On page ${page}`, entity_type: 'person' }];
    return { success: true as const, data: { entities, total_count: 100 } };
  };
  fakeBridge({ tindral: { apiProxy } });
  mount(
    <QueryProvider>
      <AccountList hidden={false} openId={undefined} onOpen={() => {}} />
    </QueryProvider>,
  );
  const see = (name: string) => act(() => vi.waitUntil(() => buttonNamed(name)));
  await see('Open On page 1');
  await press('Next page');
  await see('Open On page 2');
  await press('Next page');
  await see('Try again');
  await press('Try again');
  await see('Open On page 2');
});
