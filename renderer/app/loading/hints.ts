/*
 * Holds the loading screen's hints and a way to put them into random order. A hint names its
 * category, which leads to a name in the theme's palette rather than to a colour value.
 */
import type { Palette } from '../theme';

export interface Hint {
  category: keyof typeof CATEGORY_COLOURS;
  title: string;
  description: string;
}

/**
 * `as const` keeps the keys and values literal, so `Hint` accepts just these categories, and
 * `satisfies` checks that each value exists in the palette. A new category has to be entered here
 * before a hint can use it.
 */
export const CATEGORY_COLOURS = {
  'PRO TIP': 'success',
  'FUN FACT': 'accent',
  'DID YOU KNOW?': 'indigo',
  'TRUE STORY': 'purple',
} as const satisfies Record<string, keyof Palette>;

/**
 * Titles must differ from one another: the loading screen's test counts distinct titles and
 * expects as many as there are hints.
 */
export const HINTS: readonly Hint[] = [
  {
    category: 'PRO TIP',
    title: 'Describe your dream customer',
    description:
      'Use natural language to define your ideal customer profile — Tindral builds the lead list for you.',
  },
  {
    category: 'PRO TIP',
    title: 'Auto-prep for meetings',
    description: 'Connect your calendar and ask Tindral to brief you before a call.',
  },
  {
    category: 'PRO TIP',
    title: 'Skills run on autopilot',
    description:
      'Set any skill to run daily or weekly — morning briefings, research, outreach batches.',
  },
  {
    category: 'PRO TIP',
    title: 'Enrich leads in one click',
    description:
      'Use the lead table to pull company data, LinkedIn profiles, and contact info automatically.',
  },
  {
    category: 'FUN FACT',
    title: 'Sales reps barely sell',
    description:
      'The average sales rep spends only 36% of their time actually selling. The rest? Data entry and admin.',
  },
  {
    category: 'FUN FACT',
    title: 'Eight is the magic number',
    description:
      'It takes 8 touches on average to get a first meeting with a prospect. Tindral handles 7 of them.',
  },
  {
    category: 'DID YOU KNOW?',
    title: 'Your CRM hates you less now',
    description:
      'Tindral auto-updates your CRM after every interaction. No more Sunday night data entry marathons.',
  },
  {
    category: 'DID YOU KNOW?',
    title: 'Your style, amplified',
    description:
      'Tindral learns how you write and drafts follow-ups that sound like you — not a robot.',
  },
  {
    category: 'DID YOU KNOW?',
    title: 'Privacy is not optional',
    description:
      'Your data never leaves your control. No training on your content. No selling your contacts. Ever.',
  },
  {
    category: 'FUN FACT',
    title: '15 tools, one brain',
    description:
      "Most sales teams juggle 15+ tools that don't talk to each other. Tindral connects them all.",
  },
  {
    category: 'TRUE STORY',
    title: 'We dogfood everything',
    description:
      "Every feature you see was built because we needed it ourselves. If it's here, it works.",
  },
];

/** A shuffled copy (Fisher–Yates). */
export function shuffleArray<T>(items: readonly T[]): T[] {
  // The swaps below work in place, and the caller's list, such as the shared `HINTS`, must keep
  // its order.
  const shuffled = [...items];
  for (let i = shuffled.length - 1; i > 0; i--) {
    // `i + 1` lets an item stay where it is, without which not every order could come up. With [a,
    // b, c] and a random 0.5, i = 2 gives j = 1 and [a, c, b]. Lists of one or none skip the loop.
    const j = Math.floor(Math.random() * (i + 1));
    [shuffled[i], shuffled[j]] = [shuffled[j]!, shuffled[i]!];
  }
  return shuffled;
}
