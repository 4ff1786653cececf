import type { ToolCallEvent } from '../../../bridge/agent';
import { UUID } from '../../../bridge/shared/uuid';
import { briefText } from '../brief-json';

/** More of a tool's input or output than this says nothing about what it began. */
const MAX_TEXT = 20_000;

const UUID_RE = new RegExp(UUID, 'i');
const TABLE_ID_RE = /"table_id"\s*:\s*"([0-9a-f-]{36})"/i;
const SEARCH_RE =
  /generate-enhanced-v2|find-more-results|(?:tindral_leads_cli|leads-query).*\b(?:generate|find-more)\b/i;
const ENRICHMENT_RE = /enrich-column-v2|(?:tindral_enrich_cli|enrich-query).*\benrich\b/i;
const COLUMN_RE = /"column_name"\s*:\s*"([^"]+)"/;
const ROWS_QUEUED_RE = /"rows_queued"\s*:\s*(\d+)/;
const COLUMN_OPTION_RE = /--column(?:-name)?\s+(?:\\?"([^"\\]+)|'([^']+)|(\S+))/;
const DATASET_LINK_RE = new RegExp(`/datasets?/(${UUID})`, 'i');
const ABOUT_ENRICHMENT_RE = /enrich|looking up|finding.*(?:email|linkedin|phone|contact)/i;

/** What a tool call says about a long job that goes on after it. */
type JobSign =
  /** A search begins. Its table is known once the tool has answered. */
  | { kind: 'search'; tableId?: string; isForMore: boolean; isAnswered: boolean }
  /** The agent looks how far a search is. */
  | { kind: 'search-check'; tableId: string }
  | { kind: 'enrichment'; tableId: string; columnName: string; queued?: number };

export function readToolCall(call: Pick<ToolCallEvent, 'input' | 'output'>): JobSign | undefined {
  const input = briefText(call.input, MAX_TEXT);
  const output = briefText(call.output, MAX_TEXT);
  if (SEARCH_RE.test(input)) {
    const isForMore = /find-more/i.test(input);
    const isAnswered = call.output !== undefined;
    return { kind: 'search', tableId: tableIn(output), isForMore, isAnswered };
  }
  if (input.includes('get-dataset-status')) {
    const tableId = UUID_RE.exec(input)?.[0];
    return tableId ? { kind: 'search-check', tableId } : undefined;
  }
  return readEnrichment(input, output);
}

/** The dataset that a text links to, unless the text is about enriching one. */
export function searchLinkedIn(text: string): string | undefined {
  const tableId = DATASET_LINK_RE.exec(text)?.[1];
  return tableId && !ABOUT_ENRICHMENT_RE.test(text) ? tableId : undefined;
}

/** Only once it is answered: until then the column may still look as it did before. */
function readEnrichment(input: string, output: string): JobSign | undefined {
  const isAnswer = output.includes('"rows_queued"') && output.includes('"column_name"');
  if (!isAnswer && !ENRICHMENT_RE.test(input)) return undefined;
  const tableId = tableIn(output);
  if (!tableId) return undefined;
  const option = COLUMN_OPTION_RE.exec(input);
  const columnName =
    COLUMN_RE.exec(output)?.[1] ??
    COLUMN_RE.exec(input)?.[1] ??
    option?.slice(1).find((value) => value);
  const queued = ROWS_QUEUED_RE.exec(output)?.[1];
  return {
    kind: 'enrichment',
    tableId,
    columnName: columnName ?? 'Unknown',
    ...(queued && { queued: Number(queued) }),
  };
}

function tableIn(output: string): string | undefined {
  return TABLE_ID_RE.exec(output)?.[1] ?? UUID_RE.exec(output)?.[0];
}
