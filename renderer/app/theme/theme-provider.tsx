/*
 * Takes the theme from `useTheme`, marks the root element with it, stores it and hands it down
 * through a context. The choice may be "system", while the resolved theme is always light or dark.
 */
import { createContext, type ReactNode, useLayoutEffect, useMemo } from 'react';
import { storeTheme, type ThemeChoice, useTheme } from './use-theme';

export const ThemeContext = createContext<{
  theme: ThemeChoice;
  resolvedTheme: 'light' | 'dark';
  setTheme: (theme: ThemeChoice) => void;
  isDark: boolean;
} | null>(null);

/** Marks the document for the theme in force, so that stylesheets and native controls follow it. */
export function ThemeProvider({ children }: { children: ReactNode }) {
  const { theme, setTheme, isDark } = useTheme();
  const resolvedTheme = isDark ? 'dark' : 'light';

  // A layout effect runs before the browser paints, so the new theme isn't preceded by a frame in
  // the old one.
  useLayoutEffect(() => {
    const root = document.documentElement;
    root.classList.toggle('dark', isDark);
    root.style.colorScheme = resolvedTheme;
  }, [isDark, resolvedTheme]);

  useLayoutEffect(() => storeTheme(theme), [theme]);

  const value = useMemo(
    () => ({ theme, resolvedTheme, setTheme, isDark }) as const,
    [theme, resolvedTheme, setTheme, isDark],
  );
  return <ThemeContext value={value}>{children}</ThemeContext>;
}
