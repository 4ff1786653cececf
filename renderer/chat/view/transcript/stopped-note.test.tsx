// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import { fakeBridge, mount } from '../../../app/page-fixture';
import { QueryProvider } from '../../../app/queries';
import { UIProvider } from '../../../app/ui-state';
import { settled } from '../../core/window-fixture';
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
  ['active', start(true), ''],
])('a stopped reply that has started a campaign which is %s: %j', async (status, call, more) => {
  fakeBridge({
    tindral: {
      apiProxy: async () =>
        status
          ? { success: true, data: { name: 'CFOs', status } }
          : { success: false, error: 'away' },
    },
  });
  const { container } = mount(
    <QueryProvider>
      <UIProvider user={{ id: 'ada', email: '' }} send={async () => true}>
        <StoppedNote toolCalls={[call, call]} />
      </UIProvider>
    </QueryProvider>,
  );
  await act(settled);
  expect(container.textContent).toBe(`Stopped before it was finished${more}`);
  const link = more ? 'tindral://campaign/c-1' : undefined;
  expect(container.querySelector('a')?.getAttribute('href')).toBe(link);
});
