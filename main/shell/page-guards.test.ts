import { expect, test } from 'vitest';
import { isSamePage } from './page-guards';

const served = 'http://127.0.0.1:4100/index.html';
const file = 'file:///opt/app/renderer/index.html';

test.each([
  [served, 'http://127.0.0.1:4100/', true],
  [served, 'http://127.0.0.1:4100/index.html?mode=permissions#top', true],
  [served, 'http://127.0.0.1:4100.example.com/', false],
  [served, 'http://127.0.0.1:4100@example.com/', false],
  [served, 'http://127.0.0.1:4101/', false],
  [served, 'about:blank', false],
  [served, 'no address', false],
  [file, 'file:///opt/app/renderer/index.html?mode=permissions', true],
  [file, 'file:///home/user/stranger.html', false],
  [null, served, false],
])('of the page %s, %s is part: %s', (page, url, same) => {
  expect(isSamePage(url, page)).toBe(same);
});
