import type { BridgeEvents } from '../../../bridge';
import { isObject, parseJson, textIn } from '../../../bridge/shared/json';
import { isUuid } from '../../../bridge/shared/uuid';
import { numberOr0 } from './job';
import { endOf } from './job-end';

type ProgressChannel =
  'lead-progress' | 'enrich-progress' | 'linkedin-progress' | 'campaigns-progress';

/** Progress of long work, ready to be sent to the page. */
export type ProgressSignal = {
  [Channel in ProgressChannel]: { channel: Channel; payload: BridgeEvents[Channel] };
}[ProgressChannel];

/**
 * The forms in which the skills' programs write progress into the agent's text. A signal:
 * `<<tindral:lead_progress:{…}>>`, with the line break after it. A line: "⏳ LINKEDIN_PROGRESS: …".
 */
export const SIGNAL_RE =
  /<{1,2}tindral:(lead|enrich|linkedin|campaigns)_progress[:\s]+(\{[^{}]*\})>*(?:\r?\n)?/g;
export const LINE_RE = /⏳\s*(LINKEDIN|CAMPAIGNS)_PROGRESS:\s*([^\r\n]+)\r?(\n|$)/g;

/** Reads what a match of `SIGNAL_RE` reports; nothing when its JSON is broken. */
export function readSignal(
  [, kind, json]: RegExpExecArray,
  conversationId: string,
): ProgressSignal | undefined {
  const fields = parseJson(json);
  if (!isObject(fields)) return undefined;
  // What it names is asked for in the user's name.
  const tableId = [fields.tableId, fields.table_id].find(isUuid) ?? '';
  const completion = count(fields.completion);
  switch (kind) {
    case 'lead': {
      const status = textIn(fields.status) ?? 'generating';
      const [found, analyzed] = [count(fields.found), count(fields.analyzed)];
      const progress = { tableId, found, analyzed, completion, status };
      const payload = { ...progress, ended: endOf(status), sessionKey: conversationId };
      return { channel: 'lead-progress', payload };
    }
    case 'enrich': {
      const columnName = textIn(fields.columnName) ?? textIn(fields.column_name) ?? 'Unknown';
      const status = textIn(fields.status) ?? 'enriching';
      const [enriched, total] = [count(fields.enriched), count(fields.total)];
      const progress = { tableId, columnName, enriched, total, completion, status };
      const payload = { ...progress, ended: endOf(status), sessionKey: conversationId };
      return { channel: 'enrich-progress', payload };
    }
    default:
      return sendingProgress(kind as string, fields, conversationId);
  }
}

/** Reads what a match of `LINE_RE` reports. */
export function readLine([, kind, pairs]: RegExpExecArray, conversationId: string): ProgressSignal {
  return sendingProgress(
    (kind as string).toLowerCase(),
    parseKeyValueSignal(pairs as string),
    conversationId,
  );
}

/** "sent=3, total=10" as a record; what isn't a pair is skipped. */
export function parseKeyValueSignal(pairs: string): Record<string, string> {
  return Object.fromEntries(
    pairs
      .split(/,\s*/)
      .filter((pair) => pair.indexOf('=') > 0)
      .map((pair) => {
        const equals = pair.indexOf('=');
        return [pair.slice(0, equals).trim(), pair.slice(equals + 1).trim()];
      }),
  );
}

function sendingProgress(
  kind: string,
  fields: Record<string, unknown>,
  conversationId: string,
): ProgressSignal {
  const sent = count(fields.sent);
  const total = count(fields.total);
  const completion = total > 0 ? Math.round((sent / total) * 100) : 0;
  const status = textIn(fields.status) ?? 'sending';
  const progress = {
    sent,
    total,
    completion,
    status,
    ended: endOf(status),
    sessionKey: conversationId,
  };
  if (kind === 'linkedin') {
    const actionType = textIn(fields.action_type) ?? textIn(fields.actionType);
    return { channel: 'linkedin-progress', payload: { ...progress, actionType } };
  }
  const templateName = textIn(fields.template_name) ?? textIn(fields.templateName);
  return { channel: 'campaigns-progress', payload: { ...progress, templateName } };
}

function count(value: unknown): number {
  return numberOr0(typeof value === 'string' ? Number.parseInt(value, 10) : value);
}
