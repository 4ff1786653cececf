/*
 * The shape of the playbook is defined here once, as a schema that checks stored data and from
 * which the types are derived. `emptyPlaybook` gives the starting value, and two functions turn a
 * playbook into Markdown text for a prompt. Both build their text from `line` and `list`, which
 * yield no entries for an empty section, so headings without content don't appear.
 */
import { z } from 'zod';

const texts = z.array(z.string());

/**
 * `avoidPatterns` is the one field that may be missing; without any other, parsing the whole
 * playbook fails.
 */
const insight = z.object({
  id: z.string(),
  category: z.enum(['day_of_week', 'send_time', 'email_angle', 'persona', 'industry']),
  pattern: z.string(),
  description: z.string(),
  recommendation: z.string(),
  successRate: z.number(),
  sampleSize: z.number(),
  confidence: z.enum(['high', 'medium', 'low']),
  avoidPatterns: texts.optional(),
  createdAt: z.string(),
  updatedAt: z.string(),
});

/**
 * A new required field here makes playbooks saved without it fail to parse, so give it a default
 * or make it optional.
 */
export const playbookSchema = z.object({
  version: z.string(),
  lastUpdated: z.string(),
  totalOutcomesAnalyzed: z.number(),
  recommendations: z.object({
    bestDaysToSend: texts,
    bestTimesToSend: texts,
    topPerformingAngles: texts,
    avoidAngles: texts,
  }),
  insights: z.array(insight),
  personaPlaybooks: z.record(
    z.string(),
    z.object({
      recommendedAngles: texts,
      avoidTopics: texts,
      bestContactTimes: texts,
      subjectLinePatterns: texts,
      openingLines: texts,
    }),
  ),
  industryPlaybooks: z.record(
    z.string(),
    z.object({ relevantPainPoints: texts, effectiveAngles: texts, avoidAngles: texts }),
  ),
});

/** What was learned about outreach: when to write, and how. Times are ISO texts. */
export type GtmPlaybook = z.infer<typeof playbookSchema>;
export type PlaybookInsight = GtmPlaybook['insights'][number];

/**
 * A function rather than a constant, so each caller gets its own arrays and a current timestamp.
 */
export function emptyPlaybook(): GtmPlaybook {
  return {
    version: '1.0',
    lastUpdated: new Date().toISOString(),
    totalOutcomesAnalyzed: 0,
    recommendations: {
      bestDaysToSend: [],
      bestTimesToSend: [],
      topPerformingAngles: [],
      avoidAngles: [],
    },
    insights: [],
    personaPlaybooks: {},
    industryPlaybooks: {},
  };
}

const MAX_KEY_INSIGHTS = 5;

/** The playbook as an agent reads it. */
export function describePlaybook({ recommendations, insights }: GtmPlaybook): string {
  const { bestDaysToSend, bestTimesToSend, topPerformingAngles, avoidAngles } = recommendations;
  // Insights of medium or low confidence never reach the prompt. The first five high ones are
  // taken in their stored order, without sorting.
  const sure = insights
    .filter(({ confidence }) => confidence === 'high')
    .slice(0, MAX_KEY_INSIGHTS);
  // For an empty playbook only the heading and the blank line after it remain.
  return [
    '## GTM Playbook (Learned from Outcomes)',
    '',
    ...line('Best Days to Send', bestDaysToSend),
    ...line('Best Times', bestTimesToSend),
    ...list('Effective Approaches', topPerformingAngles),
    ...list('Approaches to Avoid', avoidAngles),
    ...list(
      'Key Insights',
      sure.map(({ recommendation }) => recommendation),
    ),
  ].join('\n');
}

/** The same for one persona; empty when nothing is known of it. */
export function describePersona(playbook: GtmPlaybook, persona: string): string {
  // The persona has to match its key exactly, including upper and lower case.
  const known = playbook.personaPlaybooks[persona];
  if (!known) return '';
  // `line` brings no blank line of its own, unlike `list`, so one is put in front here, but only
  // if the line will follow.
  return [
    `## Playbook for ${persona}`,
    ...list('Recommended Angles', known.recommendedAngles),
    ...list('Topics to Avoid', known.avoidTopics),
    ...(known.bestContactTimes.length > 0 ? [''] : []),
    ...line('Best Contact Times', known.bestContactTimes),
  ].join('\n');
}

/**
 * Two entries give one row, such as "**Best Times:** morning, evening"; the array is there to be
 * spread.
 */
const line = (label: string, entries: string[]) =>
  entries.length > 0 ? [`**${label}:** ${entries.join(', ')}`] : [];

const list = (label: string, entries: string[]) =>
  entries.length > 0 ? ['', `**${label}:**`, ...entries.map((entry) => `- ${entry}`)] : [];
