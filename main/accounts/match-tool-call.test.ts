/*
 * Checks which tool calls become events for the accounts, and under what record id. A call may
 * come from a tool of its own with fields as input, or from exec with a shell command that must be
 * read first. The last table holds the calls that must give null: other actions, and results that
 * are missing or tell of a failure.
 */
import { expect, test } from 'vitest';
import { matchToolCall } from './match-tool-call';

/**
 * Months count from 0 here, so 2 is March, as the expected time shows.
 */
const at = Date.UTC(2026, 2, 6, 9);
const call = (tool: string, input: unknown, output: unknown = {}) =>
  matchToolCall({ runId: 'run-1', tool, input, output, timestamp: at });

const linkedin = 'Tindral_LinkedIn_CLI';
const url = 'https://www.linkedin.com/in/ada';

// An id in the result, such as i1, names the record. Without a usable one the id is built from the
// run and what was asked for, such as t:Size:run-1.
test.each([
  [linkedin, { subcommand: 'send-connection', url }, { invitation_id: 'i1' }, 'connect_sent i1'],
  [linkedin, { action: 'send-message' }, { id: 7 }, 'linkedin_message_sent run-1:send-message'],
  [linkedin, { subcommand: 'send-connection', url }, {}, `run-1:send-connection:${url}`],
  [
    'enrich-query',
    { command: 'enrich', table_id: 't', column: 'Size' },
    {},
    'enriched t:Size:run-1',
  ],
  ['enrich-query', { command: 'enrich', table_id: 't' }, {}, 'lead_enriched run-1'],
  ['leads-query', { subcommand: 'generate' }, { data: { tableId: 't' } }, 'lead_discovered t'],
  ['exec', { command: 'leads-query generate --query "x"' }, { table_id: 't' }, 'lead_discovered t'],
  [
    'exec',
    { command: `cd /tmp && node "$TINDRAL_LINKEDIN_CLI" send-message --url ${url} --message hi` },
    {},
    `linkedin_message_sent run-1:send-message:${url}`,
  ],
  [
    'exec',
    {
      command: `node linkedin-query.mjs send-message \\\n  --message "a; b" --url ${url} && node linkedin-query.mjs send-message --url other`,
    },
    '{"message_id": "m1"}\n<<tindral:linkedin_progress:{"sent":1}>>',
    'linkedin_message_sent m1',
  ],
  [
    'exec',
    { command: `node /x/enrich-query.mjs enrich --table-id t --column-name 'Work mail'` },
    {},
    'lead_enriched t:Work mail:run-1',
  ],
])('%s %j that gave %j is %s', (tool, input, output, expected) => {
  const event = call(tool, input, output);
  // Compared by part, since some cases give only a piece of the built id.
  expect(`${event?.event_type} ${event?.source_record_id}`).toContain(expected);
  expect(event).toMatchObject({ occurred_at: '2026-03-06T09:00:00.000Z' });
  // Only the profile that was asked for counts: the "other" of the second chained command must not
  // show up here.
  expect(event?.identifiers).toEqual(
    JSON.stringify(input).includes(url) ? [{ type: 'linkedin_url', value: url }] : [],
  );
});

test('the event of a command tells what was asked for', () => {
  // In a shell, '\'' closes the quotes, adds an apostrophe and opens them again. The second --url
  // stands inside the quoted message, so it must not replace the real one.
  const command = String.raw`node "$TINDRAL_LINKEDIN_CLI" send-message --url ${url} --message 'It'\''s --url other'`;
  const message = "It's --url other";
  expect(call('exec', { command })?.payload.input).toEqual({ command, url, message });
});

// A command named only inside a quoted argument doesn't count, nor does constructor, a name that
// plain objects inherit. Failures are to be noticed in objects, plain text and JSON text alike.
test.each([
  [linkedin, { subcommand: 'enrich' }, {}],
  [linkedin, 'send-connection', {}],
  ['tindral_campaign_cli', { subcommand: 'generate' }, {}],
  ['exec', { command: 'leads-query rows --query "leads-query generate"' }, {}],
  ['leads-query', { subcommand: 'constructor' }, {}],
  // Reported before it is over, or failed.
  ['leads-query', { subcommand: 'generate' }, null],
  ['leads-query', { subcommand: 'generate' }, { error: 'No seats left' }],
  ['leads-query', { subcommand: 'generate' }, { success: false }],
  ['leads-query', { subcommand: 'generate' }, { isError: true }],
  ['leads-query', { subcommand: 'generate' }, 'Error: offline'],
  ['leads-query', { subcommand: 'generate' }, '{"success": false}'],
])('%s %j that gave %j is nothing for the accounts', (tool, input, output) => {
  expect(call(tool, input, output)).toBeNull();
});
