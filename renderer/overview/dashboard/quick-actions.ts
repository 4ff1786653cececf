/*
 * Words the dashboard's suggestions for the user's market. `targetOf` reduces the persona to one
 * title, one vertical and the free text. From these `icpSnippet` makes a short label, and
 * `getContextActions` makes prompts for the morning, the afternoon or the evening. Whatever the
 * persona lacks is replaced by the next best description, down to a general phrase.
 */
import { ChartColumn, ClipboardList, Globe, type LucideIcon, Mail, Search } from 'lucide-react';
import type { Persona } from './persona';

/** Something to ask the agent for, in the words of the user's trade. */
export interface ContextAction {
  id: string;
  label: string;
  prompt: string;
  icon: LucideIcon;
}

const MAX_SNIPPET = 80;
const MAX_FREE_TEXT = 200;

/** Whom the user looks for, in a few words. */
export function icpSnippet(persona: Persona): string | undefined {
  const { title, vertical, freeText } = targetOf(persona);
  if (title && vertical) return `${title} at ${vertical} companies`;
  if (title) return plural(title);
  if (vertical) return `${vertical} companies`;
  // The customer type goes before the free text. When both are missing this returns undefined.
  if (persona.customerType || !freeText) return persona.customerType;
  return freeText.length > MAX_SNIPPET ? `${freeText.slice(0, MAX_SNIPPET - 3)}…` : freeText;
}

/** What fits the hour. */
export function getContextActions(persona: Persona, hour: number): ContextAction[] {
  const { customerType } = persona;
  const { title, vertical, freeText: whole } = targetOf(persona);
  // Cut before it enters a prompt, so a long description can't make up more than 200 characters of
  // it.
  const freeText = whole?.slice(0, MAX_FREE_TEXT);
  const people = title && `${plural(title)}${vertical ? ` at ${vertical} companies` : ''}`;
  // A vertical without a title doesn't count here: "Fintech" alone still gives "leads". "CEO" with
  // "Fintech" gives "CEOs at Fintech companies".
  const sought = people ?? freeText ?? customerType?.toLowerCase() ?? 'leads';
  const market =
    vertical ??
    customerType ??
    (freeText ? `companies matching: ${freeText}` : 'your target market');
  // Here the free text goes before title and vertical, the reverse of `sought`, and those two
  // count just as a pair. A title alone leads on to the customer type or "a prospect".
  const prospect = freeText ?? (vertical && people) ?? customerType ?? 'a prospect';

  const findLeads = action('find-leads', 'Find leads', Search, `Find 2 new ${sought} for me`);
  // Hours 0 to 11; the next branch takes 12 to 16, and the rest of the day falls through to the
  // end.
  if (hour < 12) {
    return [
      findLeads,
      action('check-emails', 'Check emails', Mail, 'Check my latest emails and summarize'),
      action(
        'meeting-prep',
        'Meeting prep',
        ClipboardList,
        `Brief me on today's meetings and prep talking points for ${prospect}`,
      ),
    ];
  }
  if (hour < 17) {
    return [
      findLeads,
      action('check-progress', 'Check progress', ChartColumn, 'Show me what tasks completed today'),
      action(
        'draft-message',
        'Draft a message',
        Mail,
        `Help me draft an outreach message to ${prospect}`,
      ),
      action(
        'research',
        'Research',
        Search,
        `Research recent activity at ${market} and summarize what you find`,
      ),
    ];
  }
  return [
    findLeads,
    action('day-recap', 'Day recap', ChartColumn, 'Give me a recap of what got done today'),
    action(
      'plan-tomorrow',
      'Plan tomorrow',
      ClipboardList,
      'Help me plan what to work on tomorrow',
    ),
    action(
      'browse-web',
      'Browse the web',
      Globe,
      vertical
        ? `Open the web and find recent news about ${vertical} companies`
        : 'Open a website and help me navigate it',
    ),
  ];
}

const action = (id: string, label: string, icon: LucideIcon, prompt: string): ContextAction => ({
  id,
  label,
  icon,
  prompt,
});

function targetOf({ titles, targetVerticals, icpFreeText }: Persona) {
  // Just the first of several titles is used, so "CEO, Founder" gives "CEO". An empty first part
  // becomes undefined, which lets the fallbacks work.
  return {
    title: titles?.split(',')[0]?.trim() || undefined,
    vertical: targetVerticals?.[0],
    freeText: icpFreeText,
  };
}

/** "VP Sales" is many of them already. */
const plural = (title: string) => (/s$/i.test(title) ? title : `${title}s`);
