/*
 * The wording of smart notifications is kept here, one entry per event type with a headline, a
 * detail line and, for some, a draft reply. `factsOf` first reduces an event to contact, company
 * and payload, and the entries build their texts from these facts alone. `generateDraftResponse`
 * wraps an entry's draft lines in a greeting. Most payload fields may be missing, so the texts
 * have fallbacks or leave the part out. The map also settles which event types count as smart
 * notifications at all.
 */
import type { GtmEvent } from '../../bridge/deals';
import { extractTopicHints, inferTone } from './reply-reading';
import { textIn } from './values';

/** What the texts of a smart notification are made of. */
interface Facts {
  contact: string;
  company: string;
  payload: GtmEvent['payload'];
}

/**
 * An entry without `draft` is valid and means that no reply is proposed, as for a changed deal
 * stage.
 */
interface SmartTexts {
  headline(facts: Facts): string;
  detail(facts: Facts): string;
  /** The lines between the greeting and the end of a draft reply. */
  draft?(facts: Facts): string[];
}

export function factsOf({ payload, contactEmail, companyName, accountDomain }: GtmEvent): Facts {
  const local = contactEmail?.split('@')[0]?.replace(/[._]/g, ' ');
  // The contact is never empty, so headlines and greetings can use it unchecked. The company may
  // be empty, and each text has to allow for that.
  return {
    contact: textIn(payload, 'name', 'contactName', 'from') || local || 'Unknown contact',
    company: companyName || accountDomain || '',
    payload,
  };
}

const YOUR_RESPONSE = '[Your response here]';
/**
 * The leading space belongs to the result, so an unknown company leaves no gap in the sentence.
 */
const at = (company: string) => (company ? ` at ${company}` : '');
const roleIn = (payload: Facts['payload']) => textIn(payload, 'newTitle', 'newRole');

/** The events that call for a reply or a reaction. */
export const SMART_TEXTS = new Map<string, SmartTexts>(
  Object.entries<SmartTexts>({
    email_replied: {
      headline: ({ contact, payload }) =>
        `${contact} replied to ${textIn(payload, 'subject') || 'your email'}`,
      // "Yes, perfect. Budget approved" gives "Sounds positive, mentions Budget approved". With
      // neither tone nor hints the line falls back to the contact.
      detail: ({ contact, payload }) => {
        const reply = textIn(payload, 'snippet', 'content');
        const [tone, hints] = [inferTone(reply), extractTopicHints(reply)];
        const parts = [tone && `sounds ${tone}`, hints && `mentions ${hints}`].filter(Boolean);
        const text = parts.join(', ') || `Reply from ${contact}`;
        // Either part may come first, and both begin in lower case, so the capital is set at the
        // end.
        return text.charAt(0).toUpperCase() + text.slice(1);
      },
      draft: ({ payload }) => {
        const reply = textIn(payload, 'snippet', 'content');
        const hints = extractTopicHints(reply);
        // Without hints the "Regarding" part is an empty text, and the placeholder stands alone on
        // its line.
        return [
          openingFor(inferTone(reply)),
          '',
          `${hints && `Regarding ${hints} — `}${YOUR_RESPONSE}`,
        ];
      },
    },
    linkedin_message_replied: {
      headline: ({ contact }) => `${contact} replied on LinkedIn`,
      detail: ({ company, payload }) => {
        const tone = inferTone(textIn(payload, 'content', 'message'));
        // The trim removes the space that is left after the tone when no company is known.
        if (tone) return `Tone: ${tone}. ${company && `Works at ${company}.`}`.trim();
        return company ? `Works at ${company}` : 'LinkedIn message reply';
      },
      draft: () => ['Thanks for your reply!', '', YOUR_RESPONSE],
    },
    linkedin_connection_accepted: {
      headline: ({ contact }) => `${contact} accepted your connection`,
      // "CFO" and "acme.com" give "CFO at acme.com". If one is missing, the other stands alone
      // without the "at".
      detail: ({ company, payload }) =>
        [textIn(payload, 'title'), company].filter(Boolean).join(' at ') ||
        'New LinkedIn connection',
      // A known title goes first; the company alone is mentioned only when there is no title.
      draft: ({ company, payload }) => {
        const title = textIn(payload, 'title');
        return [
          title
            ? `Great to connect! I noticed you're ${title}${at(company)}.`
            : `Great to connect${company && `, excited to learn more about ${company}`}!`,
          '',
          "I'd love to learn more about what you're working on.",
        ];
      },
    },
    meeting_scheduled: {
      headline: ({ contact }) => `Meeting scheduled with ${contact}`,
      detail: ({ payload }) => {
        const time = timeIn(payload, 'startTime', 'date');
        // `timeIn` gives an empty text when neither field is filled, and then the "on" is dropped
        // as well.
        return `${textIn(payload, 'title', 'subject') || 'a meeting'}${time && ` on ${time}`}`;
      },
      draft: ({ payload }) => [
        `Thanks for scheduling ${textIn(payload, 'title', 'subject') || 'our meeting'}. Looking forward to our conversation.`,
        '',
        'Let me know if there are specific topics you want to cover.',
      ],
    },
    deal_stage_changed: {
      headline: ({ company, payload }) =>
        `${company || 'A'} deal moved to ${textIn(payload, 'newStage') || 'new stage'}`,
      detail: ({ payload }) => `Changed from ${textIn(payload, 'oldStage') || 'previous stage'}`,
    },
    champion_job_changed: {
      headline: ({ contact }) => `${contact} changed jobs`,
      // The role always has a wording, so only the missing company changes the form of the
      // sentence.
      detail: ({ payload }) => {
        const role = roleIn(payload) || 'a new role';
        const company = textIn(payload, 'newCompany');
        return company ? `Now ${role} at ${company}` : `New role: ${role}`;
      },
      draft: ({ payload }) => [
        `Congratulations on ${roleIn(payload) || 'your new role'}${at(textIn(payload, 'newCompany'))}!`,
        '',
        "I'd love to catch up and hear about what you're working on.",
      ],
    },
    funding_announced: {
      headline: ({ company }) => `${company || 'A company'} announced funding`,
      // Round and amount are joined by a dash only when both are there.
      detail: ({ payload }) =>
        [textIn(payload, 'round', 'fundingRound'), textIn(payload, 'amount', 'fundingAmount')]
          .filter(Boolean)
          .join(' — ') || 'New funding round',
    },
  }),
);

export function generateDraftResponse(type: string, facts: Facts): string | undefined {
  // Gives undefined both for an unknown type and for an entry without a draft. The card's
  // generator relies on that to choose its buttons.
  const lines = SMART_TEXTS.get(type)?.draft?.(facts);
  // Only the first word of the contact is used in the greeting, so "Ann Lee" is greeted as "Hi
  // Ann,".
  return lines && [`Hi ${facts.contact.split(' ')[0]},`, '', ...lines].join('\n').trim();
}

/**
 * A hesitant reply and one without a clear tone share the neutral opening, so a refusal is never
 * thanked for as great.
 */
function openingFor(tone: ReturnType<typeof inferTone>): string {
  if (tone === 'positive') return 'Thanks for the great response!';
  return tone === 'questioning'
    ? 'Great questions — happy to clarify.'
    : 'Thanks for getting back to me.';
}

/** "Tue, Mar 5, 2:30 PM"; what is no time is shown as it came. */
function timeIn(payload: Facts['payload'], ...fields: string[]): string {
  // The first field with a value decides, even if it holds no valid time and a later one does.
  const value = fields.map((field) => payload[field]).find(Boolean);
  // A missing value becomes an empty text, which makes an invalid date and so takes the way out
  // below.
  const time = new Date(value instanceof Date ? value : String(value ?? ''));
  if (Number.isNaN(time.getTime())) return textIn(payload, ...fields);
  // The language is fixed to US English, but the hour is that of the machine's own time zone.
  return time.toLocaleString('en-US', {
    weekday: 'short',
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  });
}
