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

/** Runs a program of a built-in skill, "skill/script.mjs". */
export function runScript(text: string, program: string, ...args: string[]): Step {
  const [skill, script] = program.split('/');
  return { text, call: toolCall('run_skill_script', { skill, script, args }) };
}

/** The tool that has just answered without a failure, with what it was asked and what it said. */
export function answeredCall(messages: ModelMessage[]) {
  const result = partsOf(messages.at(-1)).findLast(({ type }) => type === 'tool_result');
  if (!result || result.is_error) return undefined;
  const call = partsOf(messages.at(-2)).find(({ id }) => id === result.tool_use_id);
  const input = (call?.input ?? {}) as Record<string, unknown>;
  return { name: call?.name, input, output: textOf(result.content ?? '') };
}
