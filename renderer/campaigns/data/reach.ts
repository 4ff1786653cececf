import type { Campaign, CampaignRecipient } from './records';
import { scheduleOf } from './schedule';
import { missingOf } from './variables';

/** Whom a campaign would write to if it started now. */
export interface Reach {
  /** How many have an address. */
  reachable: number;
  /** Who has none. */
  unreachable: string[];
  /** How many of those with an address lack something that the message needs. */
  incomplete: number;
}

export function reachOf(
  campaign: Campaign,
  variables: string[],
  waiting: CampaignRecipient[],
): Reach {
  const all = waiting.map((person) => ({ person, ...missingOf(campaign, variables, person) }));
  const reachable = all.filter(({ primary }) => !primary);
  return {
    reachable: reachable.length,
    unreachable: all.flatMap(({ primary, person }) =>
      primary ? person.name || person.email || 'Somebody' : [],
    ),
    incomplete: reachable.filter(({ variables: missing }) => missing.length > 0).length,
  };
}

/** What goes out can't be taken back, so one should know to whom, and what isn't ready. */
export function explainStart(campaign: Campaign, reach: Reach, unrecognised: string[]): string {
  const { reachable, unreachable, incomplete } = reach;
  const isLinkedIn = campaign.channel === 'linkedin';
  if (reachable + unreachable.length === 0) {
    return campaign.status === 'paused'
      ? 'Paused. Nobody is waiting for a message.'
      : 'Enroll recipients first, then activate the campaign.';
  }
  const { daily_limit } = scheduleOf(campaign);
  const what = isLinkedIn ? 'LinkedIn messages' : 'real emails';
  const pace = reachable > daily_limit ? `, ${daily_limit} a day` : '';
  const whom = reachable === 1 ? '1 person' : `${reachable.toLocaleString('en-US')} people`;
  const lines = [
    reachable > 0 ? `“Activate” sends ${what} to ${whom}${pace}.` : 'Nobody can be reached yet.',
  ];
  if (unreachable.length > 0) {
    const address = isLinkedIn ? 'LinkedIn profile' : 'email address';
    lines.push(`No ${address}, and so no message: ${named(unreachable)}.`);
  }
  if (incomplete > 0) {
    const them = reachable === 1 ? 'them' : `${incomplete} of them`;
    lines.push(`Something is missing for ${them}, marked below.`);
  }
  if (unrecognised.length > 0) {
    lines.push(`Not recognised, and sent as it stands: ${unrecognised.join(', ')}.`);
  }
  return lines.join(' ');
}

const MAX_NAMES = 3;

function named(names: string[]): string {
  const others = names.length - MAX_NAMES;
  // One more name takes no more room than "1 other".
  const shown = others <= 1 ? names : [...names.slice(0, MAX_NAMES), `${others} others`];
  return new Intl.ListFormat('en').format(shown);
}
