import type { ChatMessage } from '../../core';

/** A message's text as the reader should see, copy and edit it. */
export function readableText({ content }: ChatMessage): string {
  const text = content.replace(/^Using tool: \S+[^\S\n]*$(?:\n(?:[^\S\n]*\n)*)?/gm, '\n').trim();
  return isGraphData(text) ? '' : text;
}

/** What the agent notes for itself about people and companies is not for reading. */
function isGraphData(text: string): boolean {
  if (!text.startsWith('{') || !text.endsWith('}')) return false;
  try {
    const { entities, relationships } = JSON.parse(text);
    return Array.isArray(entities) && Array.isArray(relationships);
  } catch {
    return false;
  }
}
