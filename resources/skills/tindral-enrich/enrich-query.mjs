import { backend, main, progress, required, wholeNumber } from '../_shared/cli.mjs';

await main({
  async enrich(options) {
    const table = required(options, 'table_id');
    if (!/^[0-9a-f-]{36}$/i.test(table)) throw new Error('--table-id must be the id of a dataset.');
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
});
