import type { Tool } from '@anthropic-ai/sdk/resources/messages';
import { z } from 'zod';
import type { Browser } from '../browser';
import type { Skill } from '../skills';

/** What a tool may use. */
export interface ToolContext {
  stateDir: string;
  sessionKey: string;
  skills: Skill[];
  /** What the skills' scripts find in their environment. */
  env: Record<string, string>;
  browser: Browser;
}

export interface Outcome {
  text: string;
  /** A picture for the model, as JPEG in base64. */
  picture?: string;
  /** What those who watch are shown. */
  shown: unknown;
}

/** A tool call on its way: how it is shown to those who watch, and its outcome for the model. */
export interface ToolCall {
  /** The tool's own name when missing. */
  name?: string;
  args: Record<string, unknown>;
  run: (signal: AbortSignal) => Promise<Outcome>;
}

export interface AgentTool {
  name: string;
  description: string;
  parameters?: Tool['input_schema'];
  /** Throws when the model asks for something that isn't there. */
  prepare(input: unknown, context: ToolContext): ToolCall;
}

export const parametersOf = (schema: z.ZodType) =>
  z.toJSONSchema(schema, { io: 'input' }) as Tool['input_schema'];
