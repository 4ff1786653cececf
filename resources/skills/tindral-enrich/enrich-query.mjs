import {
  backend,
  follow,
  main,
  progress,
  required,
  rowsOf,
  tableOf,
  wholeNumber,
} from '../_shared/cli.mjs';

await main({
  async enrich(options) {
    const table = tableOf(options);
    const name = required(options, 'column_name');

    const { columns } = await backend('GET', `/lead-tables-v2/${table}/columns`);
    const known = columns.find((column) => column.name.toLowerCase() === name.toLowerCase());
    const column_name = known?.name ?? name;
    if (!known)
      await backend('POST', `/lead-tables/${table}/columns`, { name, column_type: 'text' });

    const { rows_queued } = await backend('POST', `/lead-tables-v2/${table}/enrich-column-v2`, {
      column_name,
      row_limit: options.limit ? wholeNumber(options, 'limit', undefined, 500) : 'all',
    });
    const state = { table_id: table, column_name, enriched: 0, total: rows_queued, completion: 0 };
    return {
      result: { table_id: table, column_name, rows_queued },
      signal: progress('enrich_progress', { ...state, status: 'enriching' }),
    };
  },

  async status(options) {
    const table_id = tableOf(options);
    const column_name = required(options, 'column_name');
    const state = await follow(
      options,
      async () => countFilled(await rowsOf(table_id), column_name),
      ({ status }) => status === 'completed',
    );
    const result = { table_id, column_name, ...state };
    return { result, signal: progress('enrich_progress', result) };
  },
});

/** Counts the rows that are looked up. A cell for which nothing was found is there, and empty. */
function countFilled(rows, column) {
  const isLoading = (row) => Boolean(row[`${column}_is_loading`]);
  const asked = rows.filter((row) => column in row || isLoading(row));
  const total = asked.length;
  const enriched = asked.filter((row) => !isLoading(row)).length;
  const completion = total ? Math.round((enriched / total) * 100) : 0;
  return {
    enriched,
    total,
    completion,
    status: enriched < total || !total ? 'enriching' : 'completed',
  };
}
