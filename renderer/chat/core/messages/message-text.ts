import { fieldsOf, parseJson } from '../../../../bridge/shared/json';
import { readRunningSkill } from '../../../../bridge/shared/running-skill';
import type { ChatMessage } from '../types';
import { stripMarkdown } from './tool-description';

/** A message's text as the reader should see, copy and edit it. */
export function readableText({ content }: ChatMessage): string {
  const text = content.replace(/^Using tool: \S+[^\S\n]*$(?:\n(?:[^\S\n]*\n)*)?/gm, '\n').trim();
  return isGraphData(text) ? '' : text;
}

/** The same on one line, without the marks that only give it its look. */
export function plainText(message: ChatMessage): string {
  const skill = readRunningSkill(message.content);
  if (skill) return skill.name;
  return withoutMarks(readableText(message));
}

/** Markdown as one line of plain words. */
export function withoutMarks(text: string): string {
  return stripMarkdown(
    text
      .replace(/^[ \t>]*(?:#{1,6}|[-*+]|\d+[.)])\s+/gm, '')
      .replace(/^[ \t]*```.*$/gm, '')
      .replace(/^[ \t:-]*\|[ \t:|-]*$/gm, '')
      .replaceAll('|', ' '),
  ).replace(/\s+/g, ' ');
}

/** What the agent notes for itself about people and companies is not for reading. */
function isGraphData(text: string): boolean {
  if (!text.startsWith('{') || !text.endsWith('}')) return false;
  const { entities, relationships } = fieldsOf(parseJson(text));
  return Array.isArray(entities) && Array.isArray(relationships);
}
