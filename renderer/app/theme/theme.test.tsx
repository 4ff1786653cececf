// @vitest-environment happy-dom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { mount } from '../page-fixture';
import { palette, type Theme, ThemeProvider, useTheme } from '.';

let systemIsDark: (dark: boolean) => void;

beforeEach(() => {
  // The provider stores its theme on mount, so without this a choice would carry over into the
  // next test.
  localStorage.clear();
  // Every `matchMedia` call returns this one object, so a single change event reaches all the
  // hooks, which then read `matches` from it.
  const query = Object.assign(new EventTarget(), { matches: false });
  vi.stubGlobal('matchMedia', () => query);
  systemIsDark = (dark) =>
    act(() => {
      query.matches = dark;
      query.dispatchEvent(new Event('change'));
    });
});

function Screen({ onDraw }: { onDraw: (theme: Theme) => void }) {
  onDraw(useTheme());
  return null;
}

/** Two screens that use the theme, under the provider that marks the document. */
function showTwoScreens() {
  const seen: Theme[] = [];
  mount(
    <ThemeProvider>
      {[0, 1].map((index) => (
        <Screen
          key={index}
          onDraw={(theme) => {
            // Each draw overwrites its slot, so the array holds the latest theme of each screen.
            // Read the slot again after a change.
            seen[index] = theme;
          }}
        />
      ))}
    </ThemeProvider>,
  );
  return seen;
}

const documentIsDark = () => document.documentElement.classList.contains('dark');

test('without a choice the theme follows the system', () => {
  const screens = showTwoScreens();
  expect(screens[0]).toMatchObject({ theme: 'system', isDark: false, c: palette.light });
  systemIsDark(true);
  expect(screens[1]).toMatchObject({ theme: 'system', isDark: true, c: palette.dark });
  expect(documentIsDark()).toBe(true);
});

test('a choice reaches every screen and the document, and is kept', () => {
  const screens = showTwoScreens();
  // Chosen through the first screen and checked on the second, which learns of it only by the
  // window event.
  act(() => screens[0]!.setTheme('dark'));
  expect(screens[1]).toMatchObject({ theme: 'dark', isDark: true, c: palette.dark });
  expect(documentIsDark()).toBe(true);
  // A fresh mount starts from storage, which shows that the choice was kept.
  expect(showTwoScreens()[0]).toMatchObject({ theme: 'dark' });
});

test('an unknown stored choice draws the light set', () => {
  localStorage.setItem('theme', 'blue');
  const screens = showTwoScreens();
  // "blue" is neither "dark" nor "system", so a dark system has no effect on it.
  systemIsDark(true);
  expect(screens[0]).toMatchObject({ theme: 'blue', isDark: false, c: palette.light });
});
