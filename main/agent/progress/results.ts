/*
 * Words the message the agent gets when a search or an enrichment is over or has reached its
 * limit. Each of the two builders takes a progress payload, the rows and a dataset link, picks the
 * wording by status, count and kind of end, and joins its lines into one text. Where rows are
 * given they go in as JSON, cut to a fixed number, with an instruction on how to present them.
 * Nothing is fetched, sent or remembered here.
 */
import type { EnrichProgressPayload, LeadProgressPayload } from '../../../bridge/agent';
import { fieldsOf } from '../../../bridge/shared/json';

const MAX_LEAD_ROWS = 25;
const MAX_ENRICHED_ROWS = 50;
const AS_TABLE = 'in a Markdown table with Name and URL as the first two columns';

/** As many rows as the agent is told, from the end. */
export const newestOf = (rows: unknown[]) => rows.slice(-MAX_LEAD_ROWS);

/** What the agent is told when a search is over. */
export function leadResults(
  { tableId, found, status }: LeadProgressPayload,
  rows: unknown[],
  link: string,
): string {
  const results = JSON.stringify(rows.slice(0, MAX_LEAD_ROWS));
  const dataset = `dataset ${tableId}`;
  // With "found" at 0 a completed search falls through to the next case, so it isn't announced as
  // a list of leads.
  if (status === 'completed' && found > 0) {
    return lines(
      `Lead generation completed for ${dataset}.`,
      'Status: completed',
      `Found: ${found} leads`,
      `Dataset: ${link}`,
      '',
      'Results:',
      results,
      '',
      `Present these results to the user ${AS_TABLE}. Include the dataset link, and suggest next steps such as enrichment or outreach.`,
    );
  }
  // This also takes a longer status that begins with "completed", whatever its count. It has to
  // come after the test for leads, or a completed search that found 12 would be told as empty.
  if (status.startsWith('completed')) {
    return lines(
      `Lead generation completed for ${dataset} with no results.`,
      'Status: no_results',
      `Dataset: ${link}`,
      '',
      'No leads matched the criteria. Tell the user, and suggest broader criteria: a wider geography, fewer filters or different search terms.',
    );
  }
  return lines(
    `Lead generation ended for ${dataset}.`,
    `Status: ${status}`,
    `Found: ${found} leads (partial results may be available)`,
    `Dataset: ${link}`,
    '',
    ...(found > 0 ? ['Partial results:', results] : ['No results were found.']),
    '',
    'Tell the user that the search met an issue, and show partial results if there are any. Suggest to view the dataset link or to try again with different criteria.',
  );
}

/** What the agent is told when a column is filled, or won't fill any further. */
export function enrichmentResults(
  { tableId, columnName, enriched, total, status, ended }: EnrichProgressPayload,
  rows: unknown[],
  link: string,
): string {
  const isWhole = status === 'completed';
  // Tested first, since the wording further down speaks of an end and says that the remaining rows
  // had no public data. Here 7 of 10 enriched is told as 3 rows to go.
  if (ended === 'limit') {
    return lines(
      `Enrichment goes on for dataset ${tableId}, column "${columnName}".`,
      `Status: still being filled (${total - enriched} rows to go)`,
      `Enriched: ${enriched}/${total} rows`,
      `Dataset: ${link}`,
      '',
      'Results:',
      JSON.stringify(rows.slice(0, MAX_ENRICHED_ROWS)),
      '',
      `Present the leads so far to the user ${AS_TABLE}, and include the dataset link. Say that the rest is still being filled and appears in the dataset by itself.`,
    );
  }
  // Counted over all the given rows, not only the 50 that are passed on, so it can exceed what the
  // agent sees in the JSON.
  const empty = rows.filter((row) => saysNothing(row, columnName)).length;
  return lines(
    `Enrichment completed for dataset ${tableId}, column "${columnName}".`,
    isWhole
      ? 'Status: completed'
      : `Status: stalled (${total - enriched} rows had no public data available)`,
    `Enriched: ${enriched}/${total} rows`,
    ...(empty > 0 ? [`Nothing was found for ${empty} of the rows.`] : []),
    `Dataset: ${link}`,
    '',
    'Results:',
    JSON.stringify(rows.slice(0, MAX_ENRICHED_ROWS)),
    '',
    isWhole
      ? `Present the updated leads to the user ${AS_TABLE} and the enriched column included. Include the dataset link.`
      : `Present the updated leads to the user ${AS_TABLE}, and include the dataset link. Mention that the empty rows had no public data available for this column, which is normal for private individuals and smaller companies.`,
  );
}

/** A lookup that finds nothing writes "Unknown", or nothing at all. */
function saysNothing(row: unknown, columnName: string): boolean {
  const { data, cells } = fieldsOf(row);
  const value = String(fieldsOf(data ?? cells)[columnName] ?? '');
  // The trimmed value must match as a whole: " - " and "N/A" count as nothing, "Unknown Ltd"
  // doesn't. Because the dash is optional, the empty text matches too, and with it a row that
  // lacks the column.
  return /^(unknown|n\/a|-?)$/i.test(value.trim());
}

/**
 * An empty text among the arguments gives a blank line, while an empty array spread into them
 * gives no line.
 */
const lines = (...all: string[]) => all.join('\n');
