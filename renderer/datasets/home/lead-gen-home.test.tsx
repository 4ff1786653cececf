// @vitest-environment happy-dom
import { act, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { fakeBridge, mountSignedIn, press, Told, told, typeInto } from '../../app/page-fixture';
import { useUIState } from '../../app/ui-state';
import { LeadGenHome } from './lead-gen-home';

function Page() {
  const [isHome, setIsHome] = useState(true);
  return (
    <>
      <button type="button" onClick={() => setIsHome(!isHome)}>
        Come or go
      </button>
      {isHome && <LeadGenHome greeting="Hello" />}
      <Told />
      <i>{useUIState().selectedDatasetId}</i>
    </>
  );
}

// The second wish comes from a page that was mounted anew, so no state of the first one can hold
// it back. Only the key given to `once` can, and that key leaves out criteria the user has not
// reworded.
test('a wish that is sent again before its answer is one dataset, though each preview words it anew', async () => {
  let previews = 0;
  // Keeps the resolvers, so that the first request is still open when the second wish is sent.
  const answers: ((answer: { success: true; data: object }) => void)[] = [];
  const apiProxy = vi.fn(async (_method: string, path: string) => {
    // The counter makes the criteria of the two previews differ, as "reading 1" and "reading 2".
    const search = { criteria: [{ description: `Bakeries, reading ${++previews}` }] };
    if (!path.includes('generate')) return { success: true as const, data: { search } };
    return new Promise<{ success: true; data: object }>((resolve) => answers.push(resolve));
  });
  fakeBridge({ tindral: { apiProxy } });
  mountSignedIn(<Page />);
  const generate = async () => {
    typeInto(document.querySelector('textarea')!, 'Bakeries');
    await press('Preview');
    await press('Generate 5 companies');
  };
  await generate();
  // The first press unmounts the page, the second mounts a fresh one.
  await press('Come or go');
  await press('Come or go');
  await generate();
  expect(answers).toHaveLength(1);
  await act(async () => answers[0]!({ success: true, data: { table_id: 'd' } }));
  expect([document.querySelector('i')?.textContent, told()]).toEqual(['d', '']);
});
