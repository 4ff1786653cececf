import { literalPattern } from '../../../app/literal-pattern';
import { latestFirst } from '../conversations';
import type { ChatMessage, Conversation } from '../types';
import { plainText } from './message-text';
import { shownMessages } from './shown-messages';

const MAX_MESSAGE_RESULTS = 20;
/** Characters kept on each side of what was found. */
const SNIPPET_RADIUS = 50;
/** Longer than this it never holds up the page. */
const SLICE_MS = 6;

const READ_AHEAD = 24;

/** A message in which the text was found. */
export interface ConversationSearchResult {
  conversationId: string;
  conversationName: string;
  messageId: string;
  /** The words around the place. */
  snippet: string;
  timestamp: Date;
}

/** What is stored of a conversation, if it may hold the words that `isPromising` looks for. */
type Read = (
  conversationId: string,
  isPromising: (stored: string) => boolean,
) => Promise<() => readonly ChatMessage[]>;

/**
 * Finds a text in what was said, the latest first. It goes through one conversation after the other,
 * keeps none of them, and lets the page do other things in between.
 */
export async function* searchMessages(
  query: string,
  conversations: readonly Conversation[],
  read: Read,
  signal?: AbortSignal,
): AsyncGenerator<ConversationSearchResult> {
  const pattern = literalPattern([query]);
  const isPromising = lookFor(query);
  let found = 0;
  let sliceEnd = performance.now() + SLICE_MS;
  const ordered = latestFirst(conversations);
  const begin = ({ id, name }: Conversation) => ({ id, name, reading: read(id, isPromising) });
  // The archive takes its time: it is asked ahead.
  const ahead = ordered.splice(0, READ_AHEAD).map(begin);
  for (let next = ahead.shift(); next; next = ahead.shift()) {
    const { id: conversationId, name, reading } = next;
    ahead.push(...ordered.splice(0, 1).map(begin));
    const readMessages = await reading;
    if (signal?.aborted) return;
    const messages = shownMessages(readMessages());
    for (const message of messages.toReversed()) {
      if (message.type === 'status') continue;
      const text = plainText(message);
      const place = pattern.exec(text);
      if (!place) continue;
      yield {
        conversationId,
        conversationName: name || conversationId,
        messageId: message.id,
        snippet: buildSnippet(text, place),
        timestamp: message.timestamp,
      };
      found += 1;
      if (found === MAX_MESSAGE_RESULTS) return;
    }
    if (performance.now() > sliceEnd) {
      await new Promise((resolve) => setTimeout(resolve));
      sliceEnd = performance.now() + SLICE_MS;
    }
  }
}

/** Most conversations don't hold the query's longest word, and need not be read any further. */
function lookFor(query: string): (stored: string) => boolean {
  const words = query.match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];
  const [longest] = words.toSorted((a, b) => b.length - a.length);
  if (!longest) return () => true;
  const pattern = literalPattern([longest]);
  return (stored) => pattern.test(stored);
}

function buildSnippet(text: string, { index, 0: found }: RegExpExecArray): string {
  const start = Math.max(0, index - SNIPPET_RADIUS);
  const end = index + found.length + SNIPPET_RADIUS;
  const cut = text.slice(start, end).trim();
  return `${start > 0 ? '...' : ''}${cut}${end < text.length ? '...' : ''}`;
}
