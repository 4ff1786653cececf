/*
 * Fills one column of a lead table and tells how far that has come. `enrich` first settles the
 * column's name through columnOf and then queues the work under that name. `status` keeps no state
 * from that call: it gives follow a way to read the table's rows, and countFilled works out the
 * figures from them. Both commands send their figures as 'enrich_progress'.
 */
import {
  backend,
  follow,
  isBlank,
  main,
  progress,
  required,
  rowsOf,
  tableOf,
  wholeNumber,
} from '../_shared/cli.mjs';

await main({
  enrich: {
    takes: ['table-id', 'column-name', 'limit'],
    async run(options) {
      const table = tableOf(options);
      const row_limit = options.limit ? wholeNumber(options, 'limit', undefined, 500) : 'all';
      // The backend's spelling replaces the caller's from here on, also in the result, because
      // countFilled finds a column by its exact key.
      const column_name = await columnOf(table, required(options, 'column_name'));
      const { rows_queued } = await backend('POST', `/lead-tables-v2/${table}/enrich-column-v2`, {
        column_name,
        row_limit,
      });
      const state = {
        table_id: table,
        column_name,
        enriched: 0,
        total: rows_queued,
        completion: 0,
      };
      // When nothing was queued, `false` is spread, which adds no key, so the result goes out
      // without a signal.
      return {
        result: { table_id: table, column_name, rows_queued },
        ...(rows_queued !== 0 && {
          signal: progress('enrich_progress', { ...state, status: 'enriching' }),
        }),
      };
    },
  },

  status: {
    takes: ['table-id', 'column-name', 'wait'],
    async run(options) {
      const table_id = tableOf(options);
      const column_name = required(options, 'column_name');
      // nothing_found is split off here so that it appears in the result but not in the signal.
      const { nothing_found, ...state } = await follow(
        options,
        async () => countFilled(await rowsOf(table_id), column_name),
        ({ status }) => status === 'completed',
      );
      const result = { table_id, column_name, ...state };
      return {
        result: { ...result, nothing_found },
        signal: progress('enrich_progress', result),
      };
    },
  },
});

/** The column of that name as the backend writes it, made if there is none. */
async function columnOf(table, name) {
  const { columns } = await backend('GET', `/lead-tables-v2/${table}/columns`);
  const known = columns.find((column) => column.name.toLowerCase() === name.toLowerCase());
  if (known) return known.name;
  const { column } = await backend('POST', `/lead-tables/${table}/columns`, {
    name,
    column_type: 'text',
  });
  return column?.name ?? name;
}

/** Counts the rows that are looked up, also those for which nothing was found. */
function countFilled(rows, column) {
  const isLoading = (row) => Boolean(row[`${column}_is_loading`]);
  // A row counts as soon as it has the column's key, even with an empty value, or while its
  // loading flag is set.
  const asked = rows.filter((row) => column in row || isLoading(row));
  const total = asked.length;
  const done = asked.filter((row) => !isLoading(row));
  const enriched = done.length;
  // With no rows asked, 0 / 0 would give NaN. The status compares counts, not this rounded figure:
  // 299 of 300 rounds to 100 but is still 'enriching'.
  const completion = total ? Math.round((enriched / total) * 100) : 0;
  return {
    enriched,
    total,
    completion,
    status: enriched < total || !total ? 'enriching' : 'completed',
    nothing_found: done.filter((row) => isBlank(row[column])).length,
  };
}
