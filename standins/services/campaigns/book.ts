/*
 * Keeps the campaign books of all users in one stored document, keyed by user id, whose starting
 * content holds the demo user's campaigns.
 */
import { DEMO_USER } from '../demo';
import type { Store } from '../store';
import { demoCampaigns } from './demo-campaigns';
import type { Campaign, Message, Template } from './records';

/** One user's campaigns, templates and everything that went out. */
export interface Book {
  campaigns: Campaign[];
  templates: Template[];
  messages: Message[];
}

const DOCUMENT = 'campaigns';

export function allBooks(store: Store): Record<string, Book> {
  return store.document<Record<string, Book>>(DOCUMENT, () => ({
    [DEMO_USER.id]: demoCampaigns(),
  }));
}

export function bookOf(store: Store, userId: string): Book {
  const books = allBooks(store);
  // Anybody else gets an empty book on first access, so callers need no check for a missing one.
  books[userId] ??= { campaigns: [], templates: [], messages: [] };
  return books[userId];
}

export const bookChanged = (store: Store): void => store.changed(DOCUMENT);
