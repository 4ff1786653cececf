/*
 * Converts messages and projects between their stored and their live form. On the way out, bounded
 * trims a message before it is turned into JSON; on the way in, revive and reviveProject turn
 * times back into Dates. All of them return copies or the message itself and leave their argument
 * unchanged.
 */
import type { AttachmentRef } from '../attachments/types';
import { readCards } from '../messages/cards';
import type { ChatMessage } from '../types';
import type { Project } from '../work/project';

// What is stored of messages and projects, and how they are read again: JSON knows no dates.

const MAX_STORED_SNAPSHOTS = 10;

export function isoTime(message: ChatMessage | undefined): string | undefined {
  const time = message?.timestamp;
  // toISOString throws on an invalid date, so such a time counts as missing and the caller can put
  // another in its place.
  return time && !Number.isNaN(time.getTime()) ? time.toISOString() : undefined;
}

export function revive(message: ChatMessage): ChatMessage {
  const timestamp = new Date(message.timestamp);
  if (message.type !== 'agent') return { ...message, timestamp };
  const { contentHistory, cards } = message;
  return {
    ...message,
    timestamp,
    ...(contentHistory && {
      contentHistory: contentHistory.map((snapshot) => ({
        ...snapshot,
        timestamp: new Date(snapshot.timestamp),
      })),
    }),
    ...(cards && { cards: readCards(cards) }),
  };
}

export function reviveProject(project: Project): Project {
  // A missing or damaged activity becomes an empty list.
  const { createdAt, updatedAt, completedAt, activity } = project;
  return {
    ...project,
    createdAt: new Date(createdAt),
    updatedAt: new Date(updatedAt),
    ...(completedAt && { completedAt: new Date(completedAt) }),
    activity: (Array.isArray(activity) ? activity : []).map((entry) => ({
      ...entry,
      timestamp: new Date(entry.timestamp),
    })),
  };
}

export function bounded(message: ChatMessage): ChatMessage {
  if (message.type === 'user' && message.attachments) {
    const attachments = message.attachments.map(
      ({ hash, ext, mimeType, fileName, width, height }): AttachmentRef => {
        // Names each field, so anything else an attachment carries is not stored.
        return { hash, ext, mimeType, fileName, width, height };
      },
    );
    return { ...message, attachments };
  }
  if (message.type !== 'agent' || !message.contentHistory) return message;
  // Of twelve snapshots, the two oldest are dropped.
  return { ...message, contentHistory: message.contentHistory.slice(-MAX_STORED_SNAPSHOTS) };
}
