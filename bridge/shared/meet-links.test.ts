import { expect, test } from 'vitest';
import { isSafeMeetLink } from './meet-links';

test.each([
  ['https://meet.google.com/abc-defg-hij', true],
  ['https://us02web.zoom.us/j/1?pwd=2', true],
  ['http://meet.google.com/abc', false],
  ['https://notzoom.us/j/1', false],
  ['https://zoom.us.example.com/j/1', false],
  ['https://zoom.us@example.com/j/1', false],
  ['javascript:alert(1)//zoom.us', false],
  ['zoom.us/j/1', false],
  ['', false],
  [undefined, false],
])('%s: %s', (link, isSafe) => {
  expect(isSafeMeetLink(link)).toBe(isSafe);
});
