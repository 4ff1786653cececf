// @vitest-environment happy-dom
import { act } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { fakeBridge, mount } from '../../../app/page-fixture';
import { QueryProvider } from '../../../app/queries';
import { UIProvider } from '../../../app/ui-state';
import { StoppedNote } from './stopped-note';

const start = (failed = false) => ({
  runId: 'r',
  tool: 'exec',
  timestamp: 0,
  input: { command: 'node "$TINDRAL_CAMPAIGNS_CLI" start --id "c-1" --people 3' },
  failed,
});

test.each([
  ['active', start(), '. The campaign CFOs is still sending'],
  ['paused', start(), ''],
  [undefined, start(), '. The campaign it started may still be sending'],
  [404, start(), ''],
  ['active', start(true), ''],
])('a stopped reply that has started a campaign which is %s: %j', async (status, call, more) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const apiProxy = vi.fn(async () =>
    typeof status === 'string'
      ? { success: true as const, data: { name: 'CFOs', status } }
      : { success: false as const, error: 'away', status },
  );
  fakeBridge({ tindral: { apiProxy } });
  const { container } = mount(
    <QueryProvider>
      <UIProvider user={{ id: 'ada', email: '' }} send={async () => true}>
        <StoppedNote toolCalls={[call, call]} />
      </UIProvider>
    </QueryProvider>,
  );
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  expect(apiProxy.mock.calls.length).toBeLessThan(3);
  expect(container.textContent).toBe(`Stopped before it was finished${more}`);
  const link = more ? 'tindral://campaign/c-1' : undefined;
  expect(container.querySelector('a')?.getAttribute('href')).toBe(link);
});
