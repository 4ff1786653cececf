import { backend, main, progress, query, required, wholeNumber } from '../_shared/cli.mjs';

const TYPES = ['companies', 'people', 'custom'];

await main({
  async generate(options) {
    const type = options.type ?? 'companies';
    if (!TYPES.includes(type)) throw new Error(`--type must be one of ${TYPES.join(', ')}.`);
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

  async 'find-more'(options) {
    const table = tableOf(options);
    await backend('POST', `/lead-tables-v2/${table}/find-more-results`, {
      count: wholeNumber(options, 'count', 10, 500),
    });
    return started(table);
  },

  async status(options) {
    const status = await backend('GET', `/lead-tables-v2/${tableOf(options)}/get-dataset-status`);
    return { result: status, signal: progress('lead_progress', flat(status)) };
  },

  async rows(options) {
    const table = tableOf(options);
    const answer = await backend('GET', `/leads/tables/${table}`);
    const all = Array.isArray(answer) ? answer : (answer.leads ?? answer.rows ?? []);
    const rows = all.slice(0, wholeNumber(options, 'limit', 25, 500));
    return {
      result: {
        table_id: table,
        total: all.length,
        rows: rows.map((row) => row.data ?? row.cells),
      },
    };
  },

  async tables(options) {
    const limit = wholeNumber(options, 'limit', 20, 100);
    const answer = await backend(
      'GET',
      `/lead-tables-v2/datasets${query({ limit, q: options.query })}`,
    );
    return { result: answer };
  },
});

function started(table_id) {
  const status = { table_id, found: 0, analyzed: 0, completion: 0, status: 'generating' };
  return { result: status, signal: progress('lead_progress', status) };
}

function flat({ table_id, found, analyzed, completion, status }) {
  return { table_id, found, analyzed, completion, status };
}

function tableOf(options) {
  const id = required(options, 'table_id');
  if (!/^[0-9a-f-]{36}$/i.test(id)) throw new Error('--table-id must be the id of a dataset.');
  return id;
}
