/*
 * Starts searches that fill lead tables, follows them, and reads tables and their rows back.
 * `generate` and `find-more` both end in started, which reports zeros and gives back the table id;
 * `status` takes that id and reports the backend's figures. Signals named 'lead_progress' have the
 * same five fields whichever command sends them.
 */
import {
  backend,
  follow,
  main,
  progress,
  query,
  required,
  rowsOf,
  tableOf,
  wholeNumber,
} from '../_shared/cli.mjs';

const TYPES = ['companies', 'people', 'custom'];

await main({
  generate: {
    takes: ['query', 'type', 'kind', 'count', 'criteria', 'title'],
    async run(options) {
      const type = options.type ?? 'companies';
      // An unknown type is refused before the POST, so no table is made for it.
      if (!TYPES.includes(type)) throw new Error(`--type must be one of ${TYPES.join(', ')}.`);
      // The criteria come as one text, cut at semicolons: 'a; ;b' gives ['a', 'b'], since a blank
      // piece becomes [] and flatMap drops it. Without the option, null is sent.
      const made = await backend('POST', '/lead-tables-v2/generate-enhanced-v2', {
        search_query: required(options, 'query'),
        criteria: options.criteria?.split(';').flatMap((text) => text.trim() || []) ?? null,
        table_type: type,
        ...(type === 'custom' && { custom_type_description: required(options, 'kind') }),
        row_count: wholeNumber(options, 'count', 10, 500),
        ...(options.title && { title: options.title }),
      });
      return started(made.table_id);
    },
  },

  'find-more': {
    takes: ['table-id', 'count'],
    async run(options) {
      const table = tableOf(options);
      await backend('POST', `/lead-tables-v2/${table}/find-more-results`, {
        count: wholeNumber(options, 'count', 10, 500),
      });
      return started(table);
    },
  },

  status: {
    takes: ['table-id', 'wait'],
    async run(options) {
      const path = `/lead-tables-v2/${tableOf(options)}/get-dataset-status`;
      // The waiting also ends on an error, and the pattern tests just the beginning, so a longer
      // status such as 'error: ...' matches too.
      const status = await follow(
        options,
        () => backend('GET', path),
        ({ status }) => /^(completed|error)/.test(status),
      );
      return { result: status, signal: progress('lead_progress', flat(status)) };
    },
  },

  rows: {
    takes: ['table-id', 'limit'],
    async run(options) {
      const table_id = tableOf(options);
      const rows = await rowsOf(table_id);
      const limit = wholeNumber(options, 'limit', 25, 500);
      // The total is taken before the cut, so it tells how many rows were left out.
      return { result: { table_id, total: rows.length, rows: rows.slice(0, limit) } };
    },
  },

  tables: {
    takes: ['query', 'limit'],
    async run(options) {
      const limit = wholeNumber(options, 'limit', 20, 100);
      const found = query({ limit, q: options.query });
      return { result: await backend('GET', `/lead-tables-v2/datasets${found}`) };
    },
  },
});

function started(table_id) {
  const status = { table_id, found: 0, analyzed: 0, completion: 0, status: 'generating' };
  return { result: status, signal: progress('lead_progress', status) };
}

/**
 * Picks the signal's fields by name, while the result keeps whatever else the backend sent.
 */
function flat({ table_id, found, analyzed, completion, status }) {
  return { table_id, found, analyzed, completion, status };
}
