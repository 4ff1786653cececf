import { item } from './user';

/** How much may go out for the user, and when, as the settings keep it. */
export function buildOutreachSection(settings: Record<string, unknown>): string {
  const { linkedinDailyLimit, emailDailyLimit } = settings;
  const { workingHoursOnly, workingHoursStart, workingHoursEnd } = settings;
  const atMost = (limit: unknown) => (Number.isInteger(limit) ? `at most ${limit}` : undefined);
  const hours = [workingHoursStart ?? '09:00', workingHoursEnd ?? '17:00'];
  const isTime = (value: unknown) => /^\d\d:\d\d$/.test(String(value));
  const lines = [
    '## Outreach Limits',
    ...item('E-mails a Day', atMost(emailDailyLimit)),
    ...item('LinkedIn Actions a Day', atMost(linkedinDailyLimit)),
    ...item(
      'Hours',
      workingHoursOnly === true && hours.every(isTime)
        ? `outreach only from ${hours.join(' to ')}`
        : undefined,
    ),
  ];
  return `${lines.join('\n')}\n`;
}
