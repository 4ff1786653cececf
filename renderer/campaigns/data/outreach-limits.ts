import { loadProfile } from '../../app/answers';
import type { Campaign, CampaignChannel } from './records';
import { type CampaignSchedule, scheduleOf } from './schedule';

/**
 * How a new campaign starts out by the limits that the user has set in Settings. What was never set
 * there is left to the backend, which is more careful than the numbers that Settings suggest.
 */
export async function loadLimits(channel: CampaignChannel): Promise<Partial<CampaignSchedule>> {
  const profile = await loadProfile().catch((error) =>
    console.error('[CampaignCreationWizard] settings failed:', error),
  );
  return limitsFrom(profile?.onboarding_data?.outreach_settings ?? {}, channel);
}

export function limitsFrom(
  settings: Record<string, unknown>,
  channel: CampaignChannel,
): Partial<CampaignSchedule> {
  const limit = settings[channel === 'email' ? 'emailDailyLimit' : 'linkedinDailyLimit'];
  const { workingHoursOnly, workingHoursStart, workingHoursEnd } = settings;
  const start = String(workingHoursStart || '09:00');
  const end = String(workingHoursEnd || '17:00');
  return {
    ...(Number.isInteger(limit) && Number(limit) > 0 && { daily_limit: Number(limit) }),
    // The backend refuses a window that ends before it starts, and the campaign with it.
    ...(workingHoursOnly === true &&
      start < end && { send_window_start: start, send_window_end: end }),
  };
}

/**
 * The schedule that a new campaign lacks: its hours are meant in the user's own time, and the backend
 * makes campaigns in its own. Nothing when there is nothing to change.
 */
export function inOwnTime(
  campaign: Campaign,
  limits: Partial<CampaignSchedule>,
  timezone = Intl.DateTimeFormat().resolvedOptions().timeZone,
): CampaignSchedule | undefined {
  const schedule = scheduleOf({ ...campaign, ...limits, timezone });
  return schedule.timezone === scheduleOf(campaign).timezone ? undefined : schedule;
}
