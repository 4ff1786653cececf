/*
 * Two requests without arguments or result; importing `window` by name hides the browser's global.
 */
import { request, sig } from './define';

export const window = {
  maximize: request('window:maximize', sig<() => void>()),
  restoreSidebar: request('window:restore-sidebar', sig<() => void>()),
};
