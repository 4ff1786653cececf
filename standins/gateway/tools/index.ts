/*
 * Gathers the agent's tools in one list, from which both the descriptions for the model and the
 * lookup of a requested tool are taken, so a tool added to the list is offered and found alike.
 */
import type { Tool } from '@anthropic-ai/sdk/resources/messages';
import { useBrowser } from './browser';
import { readFile } from './files';
import { listRoutines } from './routines';
import { readSkill, runCommand } from './skills';
import type { ToolCall, ToolContext } from './tool';

const all = [readSkill, runCommand, listRoutines, readFile, useBrowser];

export const tools: Tool[] = all.map(({ name, description, parameters }) => ({
  name,
  description,
  input_schema: parameters ?? { type: 'object', properties: {} },
}));

/** Throws when the model asks for something that isn't there. */
export function prepareToolCall(
  name: string,
  input: unknown,
  context: ToolContext,
): ToolCall & { name: string } {
  const tool = all.find((one) => one.name === name);
  if (!tool) throw new Error(`There is no tool ${name}.`);
  // The spread comes second, so a name that the tool sets for its call wins over the requested
  // one.
  return { name, ...tool.prepare(input, context) };
}
