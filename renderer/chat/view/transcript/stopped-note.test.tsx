// @vitest-environment happy-dom
import { act } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { fakeBridge, mount } from '../../../app/page-fixture';
import { QueryProvider } from '../../../app/queries';
import { UIProvider } from '../../../app/ui-state';
import { type AgentMessage, AppProvider } from '../../core';
import { FakeArchive, FakeMain } from '../../core/window-fixture';
import { AgentRow } from './agent-row';

vi.mock('../../core/storage/archive', () => ({ databaseArchive: () => new FakeArchive() }));

const start = (failed = false) => ({
  runId: 'r',
  tool: 'exec',
  timestamp: 0,
  input: { command: 'node "$TINDRAL_CAMPAIGNS_CLI" start --id "c-1" --people 3' },
  failed,
});

test.each([
  [['active'], start(), '. The campaign CFOs is still sending'],
  [['paused'], start(), ''],
  // Its start was on its way.
  [['draft', 'active'], start(), '. The campaign CFOs is still sending'],
  [['active', 'active', 'completed'], start(), ''],
  [[undefined], start(), '. The campaign it started may still be sending'],
  [[404], start(), ''],
  [['active'], start(true), ''],
])('a stopped reply that has started a campaign which is %j: %j', async (states, call, more) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const apiProxy = vi.fn(async () => {
    const status = states.length > 1 ? states.shift() : states[0];
    return typeof status === 'string'
      ? { success: true as const, data: { name: 'CFOs', status } }
      : { success: false as const, error: 'away', status };
  });
  fakeBridge({ ...new FakeMain().api, tindral: { apiProxy } });
  const reply: AgentMessage = {
    id: 'r',
    type: 'agent',
    content: '',
    timestamp: new Date(),
    status: 'result',
    interrupted: true,
    toolCalls: [call, call],
  };
  const { container } = mount(
    <QueryProvider>
      <UIProvider user={{ id: 'ada', email: '' }} send={async () => true}>
        <AppProvider userId="ada">
          <AgentRow message={reply} text="" isLatest />
        </AppProvider>
      </UIProvider>
    </QueryProvider>,
  );
  for (const pause of [0, 60_000, 60_000]) await act(() => vi.advanceTimersByTimeAsync(pause));
  expect(apiProxy.mock.calls.length).toBeLessThan(4);
  const note = container.querySelector('p');
  expect(note?.textContent).toBe(`Stopped before it was finished${more}`);
  expect(container.querySelector('[aria-label=Failed]') !== null).toBe(call.failed);
  const link = more ? 'tindral://campaign/c-1' : undefined;
  expect(note?.querySelector('a')?.getAttribute('href')).toBe(link);
});
