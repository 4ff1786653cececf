/*
 * Gives each calling component its own copy of the theme choice and keeps the copies in step. The
 * setter stores the choice and then dispatches a window event, whose listeners update every
 * mounted caller, the one that chose included. The system's preference is followed separately
 * through a media query, and both together decide the palette.
 */
import { useCallback, useEffect, useState } from 'react';
import { recall, remember } from '../local-notes';
import { type Palette, palette } from './palette';

export type ThemeChoice = 'light' | 'dark' | 'system';

/** Window event that tells every mounted screen the newly chosen theme. */
export const THEME_CHANGE_EVENT = 'tindral-theme-change';

const STORAGE_KEY = 'theme';
const DARK_QUERY = '(prefers-color-scheme: dark)';

export interface Theme {
  theme: ThemeChoice;
  setTheme: (theme: ThemeChoice) => void;
  isDark: boolean;
  /** The colours in force. */
  c: Palette;
}

/** The user's theme and its colours, in step across every component that asks. */
export function useTheme(): Theme {
  // Passed as a function, so storage is read on the first render only; later changes come by the
  // event.
  const [theme, setChoice] = useState(storedTheme);
  const [systemDark, setSystemDark] = useState(() => getSystemTheme() === 'dark');

  useEffect(() => {
    const follow = (event: Event) => setChoice((event as CustomEvent<ThemeChoice>).detail);
    window.addEventListener(THEME_CHANGE_EVENT, follow);
    return () => window.removeEventListener(THEME_CHANGE_EVENT, follow);
  }, []);

  useEffect(() => {
    const query = window.matchMedia(DARK_QUERY);
    const follow = () => setSystemDark(query.matches);
    query.addEventListener('change', follow);
    return () => query.removeEventListener('change', follow);
  }, []);

  const setTheme = useCallback((chosen: ThemeChoice) => {
    // Stored before the event goes out, so a component that mounts in response already reads the
    // new choice.
    storeTheme(chosen);
    window.dispatchEvent(new CustomEvent(THEME_CHANGE_EVENT, { detail: chosen }));
  }, []);

  // With a dark system, "system" gives dark and "light" stays light; the system counts only when
  // the choice is "system".
  const isDark = theme === 'dark' || (theme === 'system' && systemDark);
  return { theme, setTheme, isDark, c: isDark ? palette.dark : palette.light };
}

export function getSystemTheme(): 'light' | 'dark' {
  // The check for `window` comes first, so without one the result is "light" and `matchMedia` is
  // not touched.
  return typeof window !== 'undefined' && window.matchMedia(DARK_QUERY).matches ? 'dark' : 'light';
}

export const storeTheme = (theme: ThemeChoice) => remember(STORAGE_KEY, theme);

function storedTheme(): ThemeChoice {
  // With nothing stored the theme follows the system.
  return (recall(STORAGE_KEY) as ThemeChoice | null) ?? 'system';
}
