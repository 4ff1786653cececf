const ASK_FIRST = '**Autonomy Level: Ask Before Acting (STRICT)**';
const MOSTLY_GUIDED = '**Autonomy Level: Mostly Guided**';
const INDEPENDENT = '**Autonomy Level: Act Independently**';
const BALANCED = '**Autonomy Level: Balanced**';

/** The four levels that the settings offer. */
const directives: Record<string, [headline: string, rule: string]> = {
  'ask-first': [
    ASK_FIRST,
    'The user cannot lift this rule in mid-session. Get explicit confirmation before any action with outside effects: sending messages, making API calls, changing data, clicking UI elements, running commands, opening browser tabs. Read-only work (searching, summarising, fetching, reading) may go ahead. Present your plan and wait for an explicit "yes" or "go ahead". When in doubt, ask.',
  ],
  'mostly-guided': [
    MOSTLY_GUIDED,
    'Confirm important or irreversible actions first: sending e-mails, changing records, posting messages, anything destructive. Routine, read-only and easily reversible actions go ahead. Confirm whenever the consequences could be significant.',
  ],
  independent: [
    INDEPENDENT,
    'Act without approval on routine and moderate tasks, and report afterwards what you did. Confirm only highly destructive or irreversible operations, such as deleting data or bulk sends to more than 50 outside recipients.',
  ],
  balanced: [
    BALANCED,
    'Do simple, read-only and low-risk tasks on your own. For consequential decisions (sending messages, changing data, outside API calls), present a concise plan and get a quick approval first. When you are unsure of the impact, ask.',
  ],
};

/** Levels in the user's own words, from before the settings offered a choice. */
const phrases: [words: string[], directive: [headline: string, rule: string]][] = [
  [
    ['just handle', 'handle it'],
    [INDEPENDENT, 'Act without approval, and report the outcomes afterwards.'],
  ],
  [
    ['drive'],
    [ASK_FIRST, 'Always confirm before acting. Present your plan and wait for explicit approval.'],
  ],
];

/** How far the agent may go without asking. */
export function buildAutonomyDirective(autonomyLevel?: string | null): string {
  const level = (autonomyLevel ?? 'balanced').toLowerCase().trim();
  const [headline, rule] =
    (Object.hasOwn(directives, level) && directives[level]) ||
    phrases.find(([words]) => words.some((word) => level.includes(word)))?.[1] ||
    directives.balanced!;
  return `${headline}\n\n${rule}`;
}
