import type { EmailTemplate } from '../data/records';

const SUMMARY_LENGTH = 100;

/** What tells templates of one name apart: an e-mail's subject, a message's first words. */
export function summaryOf({ channel, subject, body }: EmailTemplate): string {
  if (channel === 'email') return subject || '—';
  const text = body.replace(/<[^>]*>/g, '').trim();
  const isLong = text.length > SUMMARY_LENGTH;
  return isLong ? `${text.slice(0, SUMMARY_LENGTH).trimEnd()}…` : text || '—';
}
