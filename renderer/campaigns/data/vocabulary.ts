import { capitalizeFirst } from '../../app/words';
/** The colours that tell states apart, by their names in the palette. */
export type Tone = 'neutral' | 'accent' | 'success' | 'warning' | 'error';

const STATUS_CONFIG = new Map<string, { label: string; tone: Tone }>([
  ['draft', { label: 'Draft', tone: 'neutral' }],
  ['active', { label: 'Active', tone: 'success' }],
  ['paused', { label: 'Paused', tone: 'warning' }],
  ['completed', { label: 'Completed', tone: 'accent' }],
  ['replied', { label: 'Replied', tone: 'success' }],
]);

/** A status that is not known here is shown as it is called. */
export const getStatusLabel = (status: string): string =>
  STATUS_CONFIG.get(status)?.label ?? capitalizeFirst(status);

export const getStatusTone = (status: string): Tone => STATUS_CONFIG.get(status)?.tone ?? 'neutral';

/** The filters of the campaign list. */
export const FILTER_LABELS = [
  { id: 'all', label: 'All' },
  { id: 'active', label: 'Active' },
  { id: 'draft', label: 'Draft' },
  { id: 'paused', label: 'Paused' },
  { id: 'completed', label: 'Done' },
] as const;

const RECIPIENT_TONES = new Map<string, Tone>([
  ['active', 'accent'],
  ['paused', 'warning'],
  ['completed', 'success'],
  ['unsubscribed', 'warning'],
  ['bounced', 'error'],
  ['failed', 'error'],
  ['removed', 'error'],
]);

export const recipientTone = (status: string): Tone => RECIPIENT_TONES.get(status) ?? 'neutral';

const TZ_LABELS = new Map([
  ['America/New_York', 'Eastern'],
  ['America/Chicago', 'Central'],
  ['America/Denver', 'Mountain'],
  ['America/Los_Angeles', 'Pacific'],
  ['America/Toronto', 'Eastern'],
  ['Europe/London', 'London'],
  ['Europe/Paris', 'Paris'],
  ['Asia/Kolkata', 'India'],
  ['Asia/Tokyo', 'Tokyo'],
  ['Australia/Sydney', 'Sydney'],
]);

/** A zone without a label is called by its name. */
export const getTimezoneLabel = (zone: string): string => TZ_LABELS.get(zone) ?? zone;

/** The zones to choose from. The one that is stored is always among them. */
export function timezoneOptions(stored: string) {
  const zones = TZ_LABELS.has(stored) ? [...TZ_LABELS.keys()] : [stored, ...TZ_LABELS.keys()];
  return zones.map((zone) => ({ value: zone, label: getTimezoneLabel(zone) }));
}
