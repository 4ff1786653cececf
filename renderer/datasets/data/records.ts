import { z } from 'zod';
import { networkConnection } from '../../app/rest/network-connection';
import { optionalList, reader, text } from '../../app/tolerant';

const column = z.object({
  /** Names the column's cell in each row. */
  id: z.string(),
  name: text,
  display_order: z.number().catch(0),
  column_type: text,
});

const row = z.object({
  id: z.string(),
  cells: z.record(z.string(), z.unknown()).catch({}),
  /** The account that this row is known to be. */
  entity_id: z.string().nullish().catch(null),
});

const dataset = z
  .object({
    table: z.object({
      name: text,
      description: text,
      /** "generating" while rows arrive, "completed" once all are there; others may come. */
      status: text,
    }),
    columns: optionalList(column),
    rows: optionalList(row),
    pagination: z.object({ total_rows: z.number() }).nullish().catch(null),
    /** Whom the user knows on LinkedIn, by row. */
    connections: z.record(z.string(), optionalList(networkConnection)).nullish().catch(null),
  })
  .transform(({ pagination, connections, columns, ...rest }) => ({
    ...rest,
    columns: columns.toSorted((a, b) => a.display_order - b.display_order),
    connections: connections ?? {},
    /** How many rows there are; only the first of them are loaded. */
    totalRows: pagination?.total_rows ?? rest.rows.length,
  }));

const summary = z.object({
  id: z.string(),
  name: text,
  status: text,
  updated_at: text,
});

const page = z.object({ datasets: optionalList(summary), total: z.number().catch(0) });

const descriptions = optionalList(
  z.object({ description: z.string() }).transform(({ description }) => description),
);

const preview = z
  .object({
    search: z.object({ criteria: descriptions }).catch({ criteria: [] }),
    enrichments: descriptions,
  })
  .transform(({ search, enrichments }) => ({ criteria: search.criteria, enrichments }));

const reasons = z
  .object({
    reasoning: optionalList(
      z.object({
        id: z.coerce.string(),
        satisfied: text,
        criterion_text: text,
        reasoning_text: text,
        data_sources: optionalList(z.string()),
      }),
    ),
  })
  .transform(({ reasoning }) => reasoning);

export type Dataset = z.output<typeof dataset>;
export type DatasetColumn = Dataset['columns'][number];
export type DatasetRow = Dataset['rows'][number];
export type DatasetSummary = z.output<typeof summary>;
export type DatasetPreview = z.output<typeof preview>;
/** Whether a row meets one criterion, and how that is known. */
export type CriterionReasoning = z.output<typeof reasons>[number];

export const readDataset = reader(dataset);
export const readDatasetPage = reader(page);
export const readPreview = reader(preview);
export const readReasoning = reader(reasons);
export const readNewDataset = reader(z.object({ table_id: z.string().min(1) }));
export const readNewColumn = reader(
  z.object({
    column: z
      .object({
        id: z.string().optional().catch(undefined),
        name: z.string().optional().catch(undefined),
      })
      .nullish()
      .catch(null),
  }),
);
