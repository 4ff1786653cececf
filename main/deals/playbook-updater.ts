/*
 * Past e-mail outcomes are condensed here into a playbook of best days, times and angles, plus
 * insights with a confidence. The class holds one current playbook: `initialize` fills it from the
 * file, `updatePlaybook` replaces it with a newly learned one and saves that, and the getters hand
 * it out whole or as prompt text. The learning itself is done by plain functions that ask the
 * outcome logger for patterns per dimension and turn their rates into advice. They take the first
 * pattern as the best and the last as the worst, so they depend on the logger's order.
 */
import { existsSync, readFileSync } from 'node:fs';
import { writeJsonFile } from '../shell/write-file';
import type { OutcomeLogger } from './outcome-logger';
import {
  describePersona,
  describePlaybook,
  emptyPlaybook,
  type GtmPlaybook,
  type PlaybookInsight,
  playbookSchema,
} from './playbook';
import { newId } from './values';

/**
 * Caps each recommended list, and the insights per dimension for angles, personas and industries.
 */
const TOP_N = 5;
/**
 * Rates are fractions, so 0.15 means that 15% of the answers counted were positive.
 */
const MEDIUM_RATE = 0.15;
const HIGH_RATE = 0.3;
/** What does worse is to be avoided. */
const POOR_RATE = 0.05;

type Pattern = ReturnType<OutcomeLogger['getTopPatterns']>[number];

/** Turns the outcomes of sent e-mails into advice, and keeps it. */
export class PlaybookUpdater {
  /**
   * It starts out empty rather than undefined, so the getters work before anything has been read.
   */
  private playbook = emptyPlaybook();
  private isRead = false;

  constructor(
    private readonly path: string,
    private readonly outcomes: OutcomeLogger,
  ) {}

  /**
   * Reads the file at most once. The flag is set before the attempt, so a missing or broken file
   * is not tried again, and the empty playbook stays in use.
   */
  initialize(): void {
    if (this.isRead) return;
    this.isRead = true;
    if (!existsSync(this.path)) return;
    try {
      // The schema throws on a wrong shape before the assignment happens, so a damaged file can't
      // leave a half-valid playbook behind.
      this.playbook = playbookSchema.parse(JSON.parse(readFileSync(this.path, 'utf8')));
      console.log(`[PlaybookUpdater] Loaded playbook v${this.playbook.version}`);
    } catch (error) {
      console.error('[PlaybookUpdater] Error loading playbook:', error);
    }
  }

  /**
   * The getters are arrow fields and keep their `this` when passed around. This one returns the
   * current object itself, not a copy, and an update swaps in a new object, so a reference kept
   * from earlier goes stale.
   */
  getPlaybook = (): GtmPlaybook => this.playbook;
  getPlaybookForPrompt = () => describePlaybook(this.playbook);
  getPersonaPlaybook = (persona: string) => describePersona(this.playbook, persona);

  /**
   * Learns everything anew from the logger; nothing of the earlier playbook is merged in.
   */
  updatePlaybook(): GtmPlaybook {
    // Although the result is about to be replaced, this marks the file as read. Otherwise a later
    // `initialize` could put an older saved playbook over the one learned here.
    this.initialize();
    this.outcomes.initialize();
    // The new playbook is in place before the write, so a failed save is logged and costs only the
    // stored copy.
    this.playbook = learn(this.outcomes);
    try {
      writeJsonFile(this.path, this.playbook, { mode: 0o600 });
    } catch (error) {
      console.error('[PlaybookUpdater] Error saving playbook:', error);
    }
    const { insights, totalOutcomesAnalyzed: total } = this.playbook;
    console.log(
      `[PlaybookUpdater] Playbook updated: ${insights.length} insights from ${total} outcomes`,
    );
    return this.playbook;
  }
}

function learn(outcomes: OutcomeLogger): GtmPlaybook {
  const top = (dimension: Parameters<OutcomeLogger['getTopPatterns']>[0]) =>
    outcomes.getTopPatterns(dimension, 'email_sent');
  // A day on which nobody ever answered is none to recommend.
  const answered = ({ positiveRate }: Pattern) => positiveRate > 0;
  // The unfiltered days are kept next to the filtered ones because the worst day may well have a
  // rate of zero, which the filter would remove.
  const [allDays, angles] = [top('dayOfWeek'), top('emailAngle')];
  const [days, times] = [allDays.filter(answered), top('timeOfDay').filter(answered)];
  const [personas, industries] = [top('persona'), top('industry')];
  // Angles are sorted by two thresholds: with rates of 0.4, 0.1 and 0.02 the first is recommended,
  // the last avoided, and the middle one is in neither list. The day insight may assert that a
  // last day exists, since it is built only when at least one answered day was found.
  return {
    ...emptyPlaybook(),
    totalOutcomesAnalyzed: outcomes.getStats().total,
    recommendations: {
      bestDaysToSend: best(days),
      bestTimesToSend: best(times),
      topPerformingAngles: best(angles.filter(({ positiveRate }) => positiveRate >= MEDIUM_RATE)),
      avoidAngles: angles.filter(isPoor).map(({ value }) => value),
    },
    insights: [
      ...days.slice(0, 1).map((day) => aboutDay(day, allDays.at(-1)!)),
      ...times.slice(0, 1).map(aboutTime),
      ...angles.slice(0, TOP_N).map(aboutAngle),
      ...personas.slice(0, TOP_N).map(aboutPersona),
      ...industries.slice(0, TOP_N).map(aboutIndustry),
    ],
    personaPlaybooks: forEach(personas, () => ({
      recommendedAngles: [],
      avoidTopics: [],
      bestContactTimes: [],
      subjectLinePatterns: [],
      openingLines: [],
    })),
    industryPlaybooks: forEach(industries, () => ({
      relevantPainPoints: [],
      effectiveAngles: [],
      avoidAngles: [],
    })),
  };
}

/**
 * The bound is exclusive: a rate of exactly 0.05 is not poor.
 */
const isPoor = ({ positiveRate }: Pattern) => positiveRate < POOR_RATE;

const best = (patterns: Pattern[]) => patterns.slice(0, TOP_N).map(({ value }) => value);

/**
 * `make` is called anew for each pattern, so no two entries share the same arrays.
 */
const forEach = <T>(patterns: Pattern[], make: () => T): Record<string, T> =>
  Object.fromEntries(patterns.map(({ value }) => [value, make()]));

function aboutDay(day: Pattern, worst: Pattern): PlaybookInsight {
  // A rate of 0.256 becomes "25.6".
  const percent = (day.positiveRate * 100).toFixed(1);
  // Spreading `false` adds nothing, so `avoidPatterns` is missing altogether unless the worst day
  // is poor.
  return {
    ...insight('day_of_week', 'day', day),
    description: `${day.value} has the highest positive response rate`,
    recommendation: `Send outreach on ${day.value} for best results (${percent}% positive rate)`,
    ...(isPoor(worst) && { avoidPatterns: [worst.value] }),
  };
}

const aboutTime = (time: Pattern): PlaybookInsight => ({
  ...insight('send_time', 'time', time),
  description: `${time.value} emails have the highest response rate`,
  recommendation: `Send emails in the ${time.value} for optimal engagement`,
});

const aboutAngle = (angle: Pattern): PlaybookInsight => ({
  ...insight('email_angle', 'angle', angle),
  description: `"${angle.value}" angle performs well`,
  recommendation: `Use "${angle.value}" approach when relevant to the prospect`,
});

const aboutPersona = (persona: Pattern): PlaybookInsight => ({
  ...insight('persona', 'persona', persona),
  description: `${persona.value} persona engagement analysis`,
  recommendation:
    persona.positiveRate >= MEDIUM_RATE
      ? `${persona.value} responds well - prioritize outreach`
      : `${persona.value} has lower engagement - refine approach`,
});

const aboutIndustry = (industry: Pattern): PlaybookInsight => ({
  ...insight('industry', 'industry', industry),
  description: `${industry.value} industry engagement analysis`,
  recommendation:
    industry.positiveRate >= MEDIUM_RATE
      ? `${industry.value} shows strong engagement`
      : `Consider adjusting messaging for ${industry.value}`,
});

/**
 * Builds the fields that all insights share. The callers spread it first and add the description
 * and recommendation themselves.
 */
function insight(category: PlaybookInsight['category'], kind: string, pattern: Pattern) {
  const now = new Date().toISOString();
  return {
    id: newId(`insight_${kind}`, 4),
    category,
    pattern: pattern.value,
    successRate: pattern.positiveRate,
    sampleSize: pattern.total,
    confidence: getConfidence(pattern.positiveRate, pattern.total),
    createdAt: now,
    updatedAt: now,
  };
}

/**
 * Both the number of mails and the rate must be high enough. A rate of 0.35 is high from 60 mails
 * and medium from 30, while 0.9 from 10 mails is still low.
 */
export function getConfidence(
  positiveRate: number,
  sampleSize: number,
): PlaybookInsight['confidence'] {
  if (sampleSize >= 50 && positiveRate >= HIGH_RATE) return 'high';
  return sampleSize >= 20 && positiveRate >= MEDIUM_RATE ? 'medium' : 'low';
}
