import { expect, test } from 'vitest';
import { destination } from '../app/ui-state';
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
