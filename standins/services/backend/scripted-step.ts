import { randomUUID } from 'node:crypto';
import { type Block, type ModelMessage, partsOf, textOf } from './model-messages';

/** What the script says next, and the tool that it then uses. */
export interface Step {
  text: string;
  call?: Block;
  /** Whether the tool makes or changes something. */
  changes?: boolean;
}

export function toolCall(name: string, input: Record<string, unknown>): Block {
  return { type: 'tool_use', id: `toolu_${randomUUID()}`, name, input };
}

/** The variables that hold the paths of the built-in skills' programs. */
export const LEADS = 'TINDRAL_LEADS_CLI';
export const ENRICH = 'TINDRAL_ENRICH_CLI';
export const ACCOUNTS = 'TINDRAL_ACCOUNTS_CLI';
export const CAMPAIGNS = 'TINDRAL_CAMPAIGNS_CLI';
export const CALENDAR = 'TINDRAL_CALENDAR_CLI';
export const MEETINGS = 'TINDRAL_MEETINGS_CLI';
export const LINKEDIN = 'TINDRAL_LINKEDIN_CLI';

/** Runs one of them. */
export function runScript(text: string, program: string, ...args: string[]): Step {
  const words = args.map((arg) =>
    /^[\w-]+$/.test(arg) ? arg : `'${arg.replaceAll("'", String.raw`'\''`)}'`,
  );
  return { text, call: toolCall('exec', { command: [`node "$${program}"`, ...words].join(' ') }) };
}

/** The tool that has just answered without a failure, with what it was asked and what it said. */
export function answeredCall(messages: ModelMessage[]) {
  const result = partsOf(messages.at(-1)).findLast(({ type }) => type === 'tool_result');
  if (!result || result.is_error) return undefined;
  const call = partsOf(messages.at(-2)).find(({ id }) => id === result.tool_use_id);
  const input = (call?.input ?? {}) as Record<string, unknown>;
  return { name: call?.name, input, output: textOf(result.content ?? '') };
}
