import { QueryClientProvider } from '@tanstack/react-query';
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { drawn, nextFrame, nextTask, timeOf, watchChanges } from '../../app/bench-fixture';
import '../../app/global.css';
import { createQueryClient } from '../../app/queries';
import { installPalette } from '../../app/theme';
import { Follower } from '../data/follower';
import { DatasetView } from '../viewer/dataset-view';

const ROWS = 10_000;
const COLUMNS = 12;
/** What one notch of a wheel scrolls, in pixels: here one in every frame. */
const STEP = 120;

/** A new object each time, as answers over the bridge are. */
const answer = () => ({
  table: { name: 'Everybody', status: 'completed' },
  columns: Array.from({ length: COLUMNS }, (_, id) => ({
    id: `c${id}`,
    name: `Column ${id}`,
    display_order: id,
    column_type: 'text',
  })),
  rows: Array.from({ length: ROWS }, (_, row) => ({
    id: `r${row}`,
    cells: Object.fromEntries(
      Array.from({ length: COLUMNS }, (_, id) => [
        `c${id}`,
        id % 4 === 3 ? `https://site-${row}.example/${id}` : `Value ${row * 31 + id} of row ${row}`,
      ]),
    ),
  })),
  pagination: { total_rows: ROWS },
});
Object.assign(window, {
  api: { tindral: { apiProxy: async () => ({ success: true, data: answer() }) } },
});

const client = createQueryClient();
// It is the table that is measured: loading is asked for where it counts.
client.setDefaultOptions({ queries: { staleTime: Number.POSITIVE_INFINITY } });
let show: (isShown: boolean) => void;
const follower = new Follower();

function Screen() {
  const [isShown, setIsShown] = useState(false);
  const [search, setSearch] = useState('');
  show = setIsShown;
  return (
    <div style={{ display: 'flex', height: '100vh' }}>
      {isShown && (
        <DatasetView
          datasetId="d"
          follower={follower}
          search={search}
          onSearchChange={setSearch}
          onOpenEntity={() => {}}
        />
      )}
    </div>
  );
}

installPalette();
createRoot(document.getElementById('root')!).render(
  <QueryClientProvider client={client}>
    <Screen />
  </QueryClientProvider>,
);

const rowCount = () => document.querySelectorAll('tbody tr').length;
const scroller = () => document.querySelector('table')!.parentElement!;

/** Milliseconds from the choice of a dataset that is loaded to its first picture. */
async function open(): Promise<number> {
  show(true);
  while (!rowCount()) await nextFrame();
  show(false);
  await drawn();
  const start = performance.now();
  show(true);
  while (!rowCount()) await nextTask();
  await drawn();
  return performance.now() - start;
}

/** What each frame costs while one scrolls fast, and how many rows there were at most. */
async function scroll(): Promise<{ frames: number[]; rows: number }> {
  await atRest();
  const frames: number[] = [];
  let rows = 0;
  for (let top = 0; top < 200 * STEP; top += STEP) {
    frames.push(
      timeOf(() => {
        scroller().scrollTop = top;
        scroller().dispatchEvent(new Event('scroll'));
      }),
    );
    rows = Math.max(rows, rowCount());
    await nextFrame();
  }
  scroller().scrollTop = 0;
  return { frames, rows };
}

/** What it costs until each letter of a search stands in its field, and until its rows are there. */
async function search(): Promise<{ letters: number[]; rows: number[] }> {
  const field = document.querySelector<HTMLInputElement>('input[type=search]')!;
  const setText = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!;
  const letters: number[] = [];
  const rows: number[] = [];
  const type = async (text: string) => {
    const start = performance.now();
    letters.push(
      timeOf(() => {
        setText.call(field, text);
        field.dispatchEvent(new Event('input', { bubbles: true }));
      }),
    );
    // Nobody types the next letter before the rows of the last one are drawn.
    await new Promise((resolve) => requestIdleCallback(resolve));
    rows.push(performance.now() - start);
    await drawn();
  };
  for (const text of ['', 'value 31', 'site-99', 'row 7']) {
    for (let length = 0; length <= text.length; length++) await type(text.slice(0, length));
  }
  await type('');
  return { letters, rows };
}

/** How many rows are touched when the dataset is loaded again and nothing has changed. */
async function reload(): Promise<number> {
  await atRest();
  const changes = watchChanges('tr, tbody');
  await client.refetchQueries();
  await drawn();
  return changes.end().size;
}

async function atRest() {
  while (client.isFetching()) await nextTask();
  await drawn();
}

Object.assign(window, { bench: { open, scroll, search, reload } });
