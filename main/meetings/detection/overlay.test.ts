/*
 * Checks the overlay's rules on a fake clock: one card at a time, silence after an answer, which
 * links open, and whose card it is. The open function in start keeps the titles of the cards on
 * the screen in onScreen, and mock callbacks record what the overlay passes on. One test looks at
 * the page's HTML instead.
 */
import { expect, test, vi } from 'vitest';
import { FakeClock } from '../../../bridge/shared/clock-fixture';
import { DetectionOverlay, type OverlayRequest } from './overlay';
import { getOverlayHtml } from './overlay-page';

const card = (title: string, meetLink?: string): OverlayRequest => ({
  title,
  subtitle: '',
  appId: title,
  meetLink,
});

function start() {
  const clock = new FakeClock();
  const onScreen: string[] = [];
  const heard = { openLink: vi.fn(), onRecord: vi.fn(), onDismiss: vi.fn(), onTimeout: vi.fn() };
  const user: { id: string | null } = { id: 'ada' };
  const overlay = new DetectionOverlay({
    clock,
    userId: () => user.id,
    open: ({ title }) => {
      onScreen.push(title);
      return { close: () => onScreen.splice(onScreen.indexOf(title), 1) };
    },
    ...heard,
  });
  return { clock, onScreen, overlay, user, ...heard };
}

test('a newer card takes the place of the last, for its own 30 seconds', async () => {
  const { clock, onScreen, overlay, onTimeout } = start();
  overlay.show(card('A'));
  await clock.advance(10_000);
  overlay.show(card('B'));
  // B is now 29,999 ms old and A would be 39,999, so A's timer must have been cancelled when B
  // came.
  await clock.advance(29_999);
  expect(onScreen).toEqual(['B']);
  await clock.advance(1);
  expect(onScreen).toEqual([]);
  expect(onTimeout).toHaveBeenCalledExactlyOnceWith(card('B'));
  // Letting a card go by is no answer, so the next one shows at once.
  overlay.show(card('C'));
  expect(onScreen).toEqual(['C']);
});

test('after an answer there is no card for a minute', async () => {
  const { clock, onScreen, overlay, onRecord, onTimeout } = start();
  overlay.show(card('A'));
  overlay.record();
  // The first answer has taken the card away, so the second finds none.
  overlay.record();
  expect(onRecord).toHaveBeenCalledExactlyOnceWith(card('A'));
  await clock.advance(59_999);
  overlay.show(card('B'));
  expect(onScreen).toEqual([]);
  // At exactly 60,000 ms the silence is over, as show refuses only times before suppressUntil.
  await clock.advance(1);
  overlay.show(card('C'));
  expect(onScreen).toEqual(['C']);
  expect(onTimeout).not.toHaveBeenCalled();
});

test('only a link to a meeting is opened', () => {
  const { overlay, openLink } = start();
  // A host that merely begins like Zoom's, a link without TLS, and no link at all.
  for (const link of ['https://zoom.us.evil.example/j/1', 'http://zoom.us/j/1', undefined]) {
    overlay.show(card('A', link));
    overlay.join();
  }
  expect(openLink).not.toHaveBeenCalled();
  overlay.show(card('A', 'https://acme.zoom.us/j/1'));
  overlay.join();
  expect(openLink).toHaveBeenCalledExactlyOnceWith('https://acme.zoom.us/j/1');
});

test('what a stranger calls their meeting is text on the card, and nothing else', () => {
  const name = '<img src=x onerror="alert(1)">';
  const page = getOverlayHtml({ ...card(name), subtitle: name }, '');
  expect(page).not.toContain('<img');
  // Two occurrences, title and subtitle, cut the page into three parts.
  expect(page.split('&lt;img src=x onerror=&quot;alert(1)&quot;&gt;')).toHaveLength(3);
});

test('a card serves only the user to whom it was shown', () => {
  const { overlay, onScreen, user, openLink, onRecord } = start();
  overlay.show(card('A', 'https://acme.zoom.us/j/1'));
  user.id = 'ben';
  overlay.join();
  // Ben's answer closes Ada's card without a reaction and starts no silence, so below only the
  // missing user keeps B away.
  overlay.record();
  expect([openLink, onRecord].flatMap(({ mock }) => mock.calls)).toEqual([]);
  expect(onScreen).toEqual([]);
  user.id = null;
  overlay.show(card('B'));
  expect(onScreen).toEqual([]);
});
