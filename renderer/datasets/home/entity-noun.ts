/*
 * Turns a dataset type, or the user's own description of one, into the lower-case noun for the
 * heading and the button of the preview page.
 */
import type { DatasetType } from '../../../bridge/datasets';

/** What a search of this type finds: "12 podcast hosts". */
export function entityNoun(type: DatasetType, customDescription: string, count?: number): string {
  if (type === 'companies') return 'companies';
  if (type === 'people') return 'leads';
  const words = customDescription.trim().split(/\s+/);
  const last = words.pop();
  // Splitting a blank text gives one empty word, which ends here.
  if (!last) return 'results';
  const noun = count === 1 || /(s|x|z|sh|ch)$/i.test(last) ? last : `${last}s`;
  return [...words, noun].join(' ').toLowerCase();
}
