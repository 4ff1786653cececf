// @vitest-environment happy-dom
import { act } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { fakeBridge, mount } from '../../../app/page-fixture';
import { QueryProvider } from '../../../app/queries';
import { UIProvider } from '../../../app/ui-state';
import { type AgentMessage, AppProvider, type ToolCallRecord } from '../../core';
import { FakeArchive, FakeMain } from '../../core/window-fixture';
import { AgentRow } from './agent-row';

// Vitest lifts this call above the imports, so the factory may touch `FakeArchive` only inside the
// inner function, which runs later.
vi.mock('../../core/storage/archive', () => ({ databaseArchive: () => new FakeArchive() }));

const table = '10000000-0000-4000-8000-000000000000';
const call = (command: string, output?: unknown, failed = false): ToolCallRecord => {
  return { runId: 'r', tool: 'exec', timestamp: 0, input: { command }, output, failed };
};
const start = (failed = false) =>
  call('node "$TINDRAL_CAMPAIGNS_CLI" start --id "c-1" --people 3', undefined, failed);
const search = (output?: unknown) =>
  call('node "$TINDRAL_LEADS_CLI" generate --query "CFOs"', output);
const begun = search(`{"table_id":"${table}"}`);
const more = call(`node "$TINDRAL_LEADS_CLI" find-more --table-id ${table}`);

// Each row holds the statuses that the backend gives in turn, the tool call, and the note expected
// after the first one. A string is a successful read, a number or undefined a refused one. An
// empty note means that nothing more is said. The row without statuses has a call without output,
// so there is no id to ask about.
test.each([
  [['active'], start(), 'The campaign CFOs is still sending'],
  [['paused'], start(), 'The campaign CFOs is paused'],
  [['draft'], start(), ''],
  // Its start was on its way.
  [['draft', 'active'], start(), 'The campaign CFOs is still sending'],
  [['active', 'active', 'completed'], start(), 'The campaign CFOs is done'],
  [[undefined], start(), 'The campaign it started may still be sending'],
  [[404], start(), ''],
  [['active'], start(true), ''],
  [['generating'], more, 'The search goes on in CFOs'],
  [['generating', 'completed'], begun, 'The search is done: CFOs'],
  [['completed_no_results'], begun, 'The search is done and found nothing: CFOs'],
  [['error_timeout'], begun, 'The search has failed: CFOs'],
  [[undefined], begun, 'The search may still go on in its dataset'],
  [[404], begun, ''],
  [[], search(), 'Results may still arrive under Accounts → Datasets'],
])('a stopped reply whose work is %j: %j', async (states, call, goesOn) => {
  vi.useFakeTimers();
  // Registered before the first assertion, so real timers come back even when the case fails.
  onTestFinished(() => void vi.useRealTimers());
  const apiProxy = vi.fn(async () => {
    // The last status stays and is repeated: with draft and active, the first read gets draft and
    // every later one active.
    const status = states.length > 1 ? states.shift() : states[0];
    // One answer suits both kinds of work: a campaign is read from the data itself, a search from
    // the `table` in it.
    const state = { name: 'CFOs', status };
    return typeof status === 'string'
      ? { success: true as const, data: { ...state, table: state } }
      : { success: false as const, error: 'away', status };
  });
  fakeBridge({ ...new FakeMain().api, tindral: { apiProxy } });
  // The same call stands here twice, yet one note is expected, because work is merged by its id.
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
  // The first step lets the first read settle. The two minutes after it cover the second look
  // after ten seconds and the slower polling of a campaign.
  for (const pause of [0, 60_000, 60_000]) await act(() => vi.advanceTimersByTimeAsync(pause));
  // An active campaign is read at about 0, 60 and 120 seconds, which makes three. A search that
  // goes on is exempt, as it is read every ten seconds.
  if (!goesOn.includes('goes on')) expect(apiProxy.mock.calls.length).toBeLessThan(4);
  const notes = [...container.querySelectorAll('p')].map(({ textContent }) => textContent);
  expect(notes).toEqual(['Stopped before it was finished', ...(goesOn ? [goesOn] : [])]);
  expect(container.querySelector('[aria-label=Failed]') !== null).toBe(call.failed);
  const link = goesOn.includes('campaign') ? 'campaign/c-1' : `dataset/${table}`;
  const links = [...container.querySelectorAll('p a')].map((one) => one.getAttribute('href'));
  // One status is always left in a list that had any, so the length is zero only for the search
  // without an id, whose note has no link.
  expect(links).toEqual(goesOn && states.length > 0 ? [`tindral://${link}`] : []);
});
