// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { fakeBridge, mount, press } from '../../app/page-fixture';
import { QueryProvider } from '../../app/queries';
import { UIProvider, useUIState } from '../../app/ui-state';
import { LeadGenHome } from '../home/lead-gen-home';

/**
 * Puts the outcome where the test can read it: the id of the selected dataset, or failing that the
 * text of the newest notice.
 */
function Shown() {
  const { notices, selectedDatasetId } = useUIState();
  return <output>{selectedDatasetId ?? notices.at(-1)?.text}</output>;
}

test.each([
  [false, 'table-1'],
  [true, 'Your dataset “first” is there.'],
])(
  'an import ends behind its closed dialog, once though asked for twice; another begun: %s',
  async (isAnother, shown) => {
    // Each press of "Import CSV" shifts one name off, and both cases press it twice, so two names
    // are needed.
    const files = ['first.csv', isAnother ? 'second.csv' : 'first.csv'];
    // Replaced by the promise's resolver once the upload is asked for; until the test calls it,
    // the import stays unfinished.
    let upload = (_: object) => {};
    const uploadDatasetCsv = vi.fn(
      (_: object) => new Promise<never>((resolve) => (upload = resolve as typeof upload)),
    );
    fakeBridge({
      network: {
        pickCsv: async () => {
          const fileName = files.shift()!;
          const rows = { columns: ['Name'], previewRows: [['Ada']], rowCount: 1 };
          return { success: true, data: { filePath: fileName, fileName, fileSize: 9, ...rows } };
        },
        uploadDatasetCsv,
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
    await press('Import CSV');
    if (!isAnother) {
      await press('Import');
      await press('Close');
    }
    // Counted while the first upload is still unanswered, so a second request for the same file
    // would show up here.
    expect(uploadDatasetCsv).toHaveBeenCalledOnce();
    await act(async () => upload({ success: true, data: { import_id: 'i' } }));
    await expect.poll(() => document.querySelector('output')?.textContent).toBe(shown);
    // The late answer must not close the dialog of the second file; in the other case no such
    // dialog may exist.
    expect(document.body.textContent?.includes('Import second.csv')).toBe(isAnother);
  },
);
