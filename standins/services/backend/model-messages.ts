/** The parts of the model API's messages that the script reads and writes. */
export type Block =
  | { type: 'text'; text: string }
  | { type: 'tool_use'; id: string; name: string; input: Record<string, unknown> };

interface ContentPart {
  type: string;
  text?: string;
  id?: string;
  name?: string;
  input?: unknown;
  tool_use_id?: string;
  content?: string | ContentPart[];
  is_error?: boolean;
}
export interface ModelMessage {
  role: string;
  content: string | ContentPart[];
}
export interface ModelRequest {
  model: string;
  max_tokens: number;
  stream?: boolean;
  system?: string | ContentPart[];
  messages: ModelMessage[];
  tools?: unknown[];
}

/**
 * Joins the parts by line breaks. A part without text, such as a tool call, still adds an empty
 * line, and the content within a tool result isn't read.
 */
export function textOf(content: string | ContentPart[]): string {
  if (typeof content === 'string') return content;
  return content.map(({ text }) => text ?? '').join('\n');
}

/**
 * Plain text and a missing message both give an empty list, so callers can search the result
 * without a check.
 */
export function partsOf(message: ModelMessage | undefined): ContentPart[] {
  return Array.isArray(message?.content) ? message.content : [];
}
