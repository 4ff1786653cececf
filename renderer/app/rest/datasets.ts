/*
 * Builds the requests for datasets, their rows and their columns. Callers use camel-case names,
 * which are translated here into the backend's snake-case ones. The payload comes back as unknown,
 * for the caller to interpret.
 */
import { call, query, segment, type Values } from './call';

interface DatasetFilter {
  limit?: number;
  offset?: number;
  q?: string;
}

interface RowFilter {
  limit?: number;
  offset?: number;
  sort?: string;
  order?: string;
}

/**
 * Trimmed before `query` sees it, so a search of blanks alone is dropped and " co " is sent as
 * "co".
 */
export const listDatasets = ({ limit, offset, q }: DatasetFilter = {}) =>
  call('GET', `/lead-tables-v2/datasets${query({ limit, offset, q: q?.trim() })}`);

/**
 * `limit` and `offset` count rows here and travel as `row_limit` and `row_offset`; the sorting
 * keeps its names.
 */
export const getDataset = (id: string, { limit, offset, sort, order }: RowFilter = {}) =>
  call('GET', `${table(id)}${query({ row_limit: limit, row_offset: offset, sort, order })}`);

export const getRow = (rowId: string) => call('GET', `/lead-tables-v2/rows/${segment(rowId)}`);

export const getDatasetColumns = (tableId: string) => call('GET', `${table(tableId)}/columns`);

/**
 * The description's key is left out of the body altogether when there is none.
 */
export const previewDataset = (
  searchQuery: string,
  tableType = 'companies',
  customTypeDescription?: string,
) =>
  call('POST', '/lead-tables-v2/preview-dataset', {
    search_query: searchQuery,
    table_type: tableType,
    ...(customTypeDescription && { custom_type_description: customTypeDescription }),
  });

export const generateEnhancedLeadTable = (body: Values) =>
  call('POST', '/lead-tables-v2/generate-enhanced-v2', body);

export const findMoreResults = (tableId: string, count: number) =>
  call('POST', `${table(tableId)}/find-more-results`, { count });

export const ensureDatasetColumn = (tableId: string, name: string, columnType = 'text') =>
  // Columns are still made under the older address of the tables.
  call('POST', `/lead-tables/${segment(tableId)}/columns`, { name, column_type: columnType });

/**
 * Unless a number is given, the word "all" is sent as the row limit.
 */
export const enrichDatasetColumn = (
  tableId: string,
  columnName: string,
  rowLimit: number | 'all' = 'all',
) =>
  call('POST', `${table(tableId)}/enrich-column-v2`, {
    column_name: columnName,
    row_limit: rowLimit,
  });

const table = (id: string) => `/lead-tables-v2/${segment(id)}`;
