/*
 * Keeps up to 200 cards in memory, newest first, and turns events, briefings and daily recaps into
 * such cards. The generators all go through addCard, which stamps the time, fills in a missing id
 * and cuts the list. Nothing is written to disk, so the cards end with the object.
 */
import { newId, textIn } from './values';

const MAX_CARDS = 200;

export interface FeedCard {
  id: string;
  title: string;
  body: string;
  urgency: 'critical' | 'high' | 'normal' | 'medium' | 'low';
  /** Who made it. */
  source: string;
  metadata?: Record<string, unknown>;
  /** When it entered the feed. */
  createdAt: Date;
}

/** The newest things to tell the user, as long as the application runs. */
export class FeedManager {
  private cards: FeedCard[] = [];

  addCard<Card extends Omit<FeedCard, 'id' | 'createdAt'> & { id?: string }>(card: Card) {
    const stored = { ...card, id: card.id || newId('feed', 4, '-'), createdAt: new Date() };
    // The new card goes in front before the cut, so at 200 cards the oldest falls off.
    this.cards = [stored, ...this.cards].slice(0, MAX_CARDS);
    return stored;
  }

  getCards = (limit = 50): FeedCard[] => this.cards.slice(0, limit);

  dismissCard(id: string): boolean {
    // The search stops at the first match: of two cards with one id, the newer goes.
    const index = this.cards.findIndex((card) => card.id === id);
    if (index >= 0) this.cards.splice(index, 1);
    return index >= 0;
  }

  clear(): void {
    this.cards = [];
  }

  generateFromEvent(eventType: string, details: Record<string, unknown>): FeedCard {
    return this.addCard({
      title: textIn(details, 'title') || eventType,
      body: textIn(details, 'detail') || `Event: ${eventType}`,
      urgency: 'low',
      source: `event:${eventType}`,
      metadata: details,
    });
  }

  generateFromBriefing(worldState: Record<string, unknown>): FeedCard {
    // A key with a falsy value, such as null or an empty text, is not named as a source.
    const sources = Object.keys(worldState).filter((key) => worldState[key]);
    // The id is built from the UTC day, as in briefing-2025-03-04.
    return this.addCard({
      id: `briefing-${new Date().toISOString().slice(0, 10)}`,
      title: 'Morning Briefing',
      body:
        sources.length > 0
          ? `Updates from ${sources.join(', ')}.`
          : 'Your morning briefing is ready.',
      urgency: 'medium',
      source: 'briefing-service',
      metadata: { worldState },
    });
  }

  generateDailyRecap(): FeedCard {
    return this.addCard({
      title: 'Daily Recap',
      body: 'Your daily summary is ready.',
      urgency: 'low',
      source: 'proactive-engine',
    });
  }
}
