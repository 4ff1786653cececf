/*
 * A deal event becomes a feed card with a headline, a detail line, perhaps a draft reply, and
 * buttons. `generateSmartNotification` looks up the texts for the event type, derives the facts
 * from the event and passes both on to the card and its actions. Whether there is a draft decides
 * the rest: with one the user can send, edit or schedule it, without one only look closer or skip.
 * The actions carry names and data, and nothing is sent from here.
 */
import type { GtmEvent } from '../../bridge/deals';
import type { FeedCard, FeedManager } from './feed-manager';
import { factsOf, generateDraftResponse, SMART_TEXTS } from './smart-texts';

/**
 * 24 hours, or 86,400,000 milliseconds, counted from the making of the card and not from the
 * event's time.
 */
const LIFETIME_MS = 24 * 3_600_000;

interface FeedCardAction {
  id: string;
  label: string;
  type: 'primary' | 'secondary';
  action: string;
  payload: Record<string, unknown>;
}

/**
 * The feed says 'normal' where events say 'medium'; the other levels keep their names.
 */
const URGENCIES = { critical: 'critical', high: 'high', medium: 'normal', low: 'low' } as const;

/**
 * Asks the same map as the generator, so it is true for exactly the types that yield a card.
 */
export const isSmartNotificationEvent = (type: string) => SMART_TEXTS.has(type);

/** Adds a card that says what happened and offers what to do next, with a draft reply if one fits. */
export function generateSmartNotification(event: GtmEvent, feed: FeedManager) {
  const texts = SMART_TEXTS.get(event.type);
  // For other types nothing is added to the feed.
  if (!texts) return undefined;
  const facts = factsOf(event);
  const draft = generateDraftResponse(event.type, facts);
  const { id: eventId, type: eventType, contactEmail, companyName } = event;
  // Built from the event alone, so the same event gives the same card id each time. The ids of the
  // buttons start with it.
  const id = `smart-${eventType}-${eventId}`;
  // What the feed returns is passed on to the caller, not the object literal given to it.
  const card = feed.addCard({
    id,
    type: 'smart_notification',
    urgency: URGENCIES[event.urgency] as FeedCard['urgency'],
    title: texts.headline(facts),
    subtitle: texts.detail(facts),
    body: draft ? `\nDraft reply:\n${draft}` : '',
    actions: buildActions(id, event, facts.contact, draft),
    metadata: {
      eventType,
      eventId,
      contactName: facts.contact,
      contactEmail,
      companyName,
      draftText: draft,
    },
    expiresAt: new Date(Date.now() + LIFETIME_MS).toISOString(),
    source: 'smart_notification',
  });
  console.log(`[SmartNotification] Generated for ${eventType} (draft: ${Boolean(draft)})`);
  return card;
}

function buildActions(
  cardId: string,
  { type: eventType, id: eventId, contactEmail, companyName }: GtmEvent,
  contactName: string,
  draft: string | undefined,
): FeedCardAction[] {
  // Puts the card's id in front of the suffix, which keeps button ids distinct between cards.
  const action = (
    suffix: string,
    label: string,
    type: FeedCardAction['type'],
    name: string,
    payload: FeedCardAction['payload'],
  ) => ({ id: `${cardId}-${suffix}`, label, type, action: name, payload });
  // The draft travels inside the button's payload, so whoever handles the action has the text
  // without looking up the card.
  const reply = { eventType, eventId, draft };
  const skip = action('skip', 'Skip', 'secondary', 'feed:dismiss', {});
  if (!draft) {
    // Asks about the company where one is known, otherwise about the contact.
    const query = `Tell me about ${companyName || contactName}`;
    const view = { panel: 'chat', query };
    return [action('view', 'View Details', 'primary', 'feed:navigate', view), skip];
  }
  // Editing opens the chat with the draft in the query, so it needs no address, while sending and
  // scheduling carry one. The schedule is passed as a word; no time is worked out here.
  return [
    action('send', 'Send as-is', 'primary', 'smart_notification:send_draft', {
      ...reply,
      contactEmail,
      contactName,
    }),
    action('edit', 'Edit', 'primary', 'smart_notification:edit_draft', {
      ...reply,
      panel: 'chat',
      query: `Edit this draft reply for ${contactName}:\n\n${draft}`,
    }),
    action(
      'schedule',
      'Schedule for tomorrow AM',
      'secondary',
      'smart_notification:schedule_draft',
      {
        ...reply,
        contactEmail,
        scheduleFor: 'tomorrow_morning',
      },
    ),
    skip,
  ];
}
