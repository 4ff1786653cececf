// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import { fakeBridge, mount, press } from '../../app/page-fixture';
import { QueryProvider } from '../../app/queries';
import { UIProvider, useUIState } from '../../app/ui-state';
import { LeadGenHome } from '../home/lead-gen-home';

function Shown() {
  const { notices, selectedDatasetId } = useUIState();
  return <output>{selectedDatasetId ?? notices.at(-1)?.text}</output>;
}

test.each([
  [false, 'table-1'],
  [true, 'Your dataset “first” is there.'],
])('an import ends behind its closed dialog; another begun: %s', async (isAnother, shown) => {
  const files = ['first.csv', 'second.csv'];
  let upload = (_: object) => {};
  fakeBridge({
    network: {
      pickCsv: async () => {
        const fileName = files.shift()!;
        const rows = { columns: ['Name'], previewRows: [['Ada']], rowCount: 1 };
        return { success: true, data: { filePath: fileName, fileName, fileSize: 9, ...rows } };
      },
      uploadDatasetCsv: () => new Promise<never>((resolve) => (upload = resolve as typeof upload)),
    },
    tindral: { apiProxy: async () => ({ success: true, data: { table_id: 'table-1' } }) },
  });
  mount(
    <UIProvider user={{ id: 'ada', email: '' }} send={async () => true}>
      <QueryProvider>
        <LeadGenHome greeting="Hello" />
        <Shown />
      </QueryProvider>
    </UIProvider>,
  );
  await press('Import CSV');
  await press('Import');
  await press('Close');
  if (isAnother) await press('Import CSV');
  await act(async () => upload({ success: true, data: { import_id: 'i' } }));
  await expect.poll(() => document.querySelector('output')?.textContent).toBe(shown);
  expect(document.body.textContent?.includes('Import second.csv')).toBe(isAnother);
});
