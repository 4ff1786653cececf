import { expect, test } from 'vitest';
import { destination } from '../app/ui-state';
import { getRandomGreeting } from './home/greetings';
import { mountedPanels } from './panels/panel-area';

test('links lead only to panels that exist; routines live among the skills', () => {
  expect(destination('accounts')).toMatchObject({ activeSidebarItem: 'accounts' });
  expect(destination('routines')).toMatchObject({
    activeSidebarItem: 'skills',
    skillsTab: 'scheduled',
  });
  expect(destination('toString')).toBeUndefined();
});

test('visited panels stay, except those that begin anew each time', () => {
  expect(mountedPanels('home', [])).toEqual([]);
  expect(mountedPanels('geo', ['accounts', 'geo'])).toEqual(['accounts', 'geo']);
  expect(mountedPanels('chat', ['accounts', 'geo'])).toEqual(['accounts']);
});

test.each([
  [4, "You're up early"],
  [5, 'Good morning'],
  [16, 'Good afternoon'],
  [17, 'Good evening'],
  [23, 'Working late?'],
])('at %i o’clock the greeting is "%s"', (hour, greeting) => {
  expect(getRandomGreeting(hour, 0)).toBe(greeting);
});
