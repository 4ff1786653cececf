import type { ReactNode } from 'react';

/** One thing that the command bar can do. */
export interface CommandItem {
  id: string;
  label: string;
  subtitle?: string;
  icon: ReactNode;
  /** The key that does the same. */
  shortcut?: string;
  isCurrent?: boolean;
  action: () => void;
}

/** Whether a text holds every word of the query, in any order. */
export function fuzzyMatch(text: string, query: string): boolean {
  const searched = text.toLowerCase();
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => searched.includes(word));
}

export const matches = ({ label, subtitle = '' }: CommandItem, query: string): boolean =>
  fuzzyMatch(label, query) || fuzzyMatch(subtitle, query);
