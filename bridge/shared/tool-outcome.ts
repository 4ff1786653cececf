import { fieldsOf, type JsonObject, parseJson } from './json';

/** What has come of a tool call, as a record; nothing when it failed. */
export function readOutcome(output: unknown): JsonObject | undefined {
  if (typeof output === 'string' && /^\s*error\b/i.test(output)) return undefined;
  // What a program has printed may be a record, with a progress signal behind it.
  const record = fieldsOf(
    typeof output === 'string' ? parseJson(output.split(/^<</m)[0]!) : output,
  );
  const { error, isError, success } = record;
  return error || isError === true || success === false ? undefined : record;
}
