// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { mount } from '../../app/page-fixture';
import { UIProvider, useUIState } from '../../app/ui-state';
import { DemoTour } from './demo-tour';
import { placeCard, sectionProgress, settleMs } from './tour-layout';
import { buildTourSteps, DEMO_TOUR_STEPS } from './tour-steps';

/**
 * Placement keeps 16 pixels to the window's edges and 14 to the target, so with these sizes a card
 * above or below needs 316 pixels of room.
 */
const view = { width: 600, height: 900 };
const card = { width: 400, height: 300 };

// In the last case 196 pixels are free below and 276 above, both short of 316. The card goes to
// the top edge as the roomier side, and its centred left of 0 is pushed to 16.
test.each([
  ['in the middle without a target', undefined, { left: 100, top: 300 }],
  [
    'over a target that fills the window',
    { x: 48, y: 0, width: 552, height: 900 },
    { left: 124, top: 300 },
  ],
  ['beside one in the rail', { x: 4, y: 700, width: 40, height: 40 }, { left: 58, top: 570 }],
  ['below a target at the top', { x: 60, y: 40, width: 500, height: 60 }, { left: 110, top: 114 }],
  ['above one at the bottom', { x: 60, y: 780, width: 500, height: 100 }, { left: 110, top: 466 }],
  [
    'at the edge where neither has room',
    { x: 100, y: 290, width: 200, height: 400 },
    { left: 16, top: 16 },
  ],
])('the card stands %s', (_, target, place) => {
  expect(placeCard(card, target, view)).toEqual(place);
});

// The lower bound wins over the upper one: left would be at most -116, and 16 is taken.
test('a card too large for the window shows its beginning', () => {
  expect(placeCard({ width: 700, height: 1000 }, undefined, view)).toEqual({ left: 16, top: 16 });
});

// The waits of 500 fall on indexes 4, 8, 13, 14 and 18, where navigateTo differs from the step
// before.
test('the tour waits longest where another panel comes up', () => {
  expect(DEMO_TOUR_STEPS.map((_, index) => settleMs(index))).toEqual([
    180, 180, 180, 180, 500, 250, 250, 250, 500, 250, 250, 250, 250, 500, 500, 250, 250, 250, 500,
  ]);
});

// Index 10 is 2 of 5 steps into Skills, which runs from 8 to 13. Index 18 is the only step of
// Finish, so its bar gets the minimum of 0.08.
test('each section has its bar', () => {
  const bars = (index: number) => sectionProgress(index).map(({ filled }) => filled);
  expect(bars(10)).toEqual([1, 1, 1, 0.4, 0, 0]);
  expect(bars(18)).toEqual([1, 1, 1, 1, 1, 0.08]);
});

test('texts speak of the customers that are known', () => {
  const steps = buildTourSteps({
    selectedSkills: ['tindral-leads'],
    targetVerticals: ['Logistics'],
    customerType: null,
  });
  const find = (id: string) => steps.find((step) => step.id === id)!;
  expect(find('welcome').bullets?.[0]).toBe(
    'Finds and researches Logistics companies automatically',
  );
  expect(find('accounts-overview').description).toContain('with Logistics companies');
  expect(find('get-started').actions?.[0]?.label).toBe('Find leads for me');
});

// The clock has to be replaced before the tour mounts, as its first timer starts right then.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function View({ onDraw }: { onDraw: (item: string) => void }) {
  onDraw(useUIState().activeSidebarItem);
  return null;
}

/** The tour over a main view that only says what it shows. */
function tour() {
  const send = vi.fn(async () => true);
  const onStop = vi.fn();
  // Handed out through a function, because a destructured string would keep its first value.
  let shown = '';
  mount(
    <UIProvider user={{ id: 'ada', email: '' }} send={send}>
      <View
        onDraw={(item) => {
          shown = item;
        }}
      />
      <DemoTour onStep={() => {}} onStop={onStop} />
    </UIProvider>,
  );
  const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));
  // Undefined while a view settles, since no card is up then.
  const step = () => document.querySelector('[role=dialog]')?.getAttribute('aria-label');
  const button = (name: string) =>
    [...document.querySelectorAll('button')].find((it) => it.textContent === name)!;
  const press = (key: string, target: Element = document.body) =>
    act(() => {
      // dispatchEvent returns false once preventDefault was called, so the click follows only when
      // the tour left Enter to the button.
      const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
      // What a browser does with a button that has the focus.
      if (target.dispatchEvent(event) && key === 'Enter') (target as HTMLElement).click();
    });
  // The first step settles in 180 ms; after this its card is up.
  pass(180);
  return { send, onStop, pass, step, press, button, shown: () => shown };
}

test('it goes on by itself, by key and after a prompt, whose answer one sees first', () => {
  const { send, pass, step, press, button, shown } = tour();
  expect(step()).toContain('step 1 of 19');
  pass(8_000);
  // A pass of its own, because the settling timer starts only after React has rendered the new
  // index.
  pass(180);
  expect(step()).toContain('step 2 of 19');
  act(() => button('Who should I follow up with today?').click());
  expect(send).toHaveBeenCalledWith('Who should I follow up with today?', false);
  pass(2_900);
  expect(step()).toContain('step 2 of 19');
  // Completes the 3,000 ms that a sent prompt stays in view.
  pass(100);
  pass(180);
  expect(step()).toContain('step 3 of 19');
  // Keys work while no card is up: the second press comes before the next view has settled.
  press('ArrowRight');
  press('ArrowRight');
  expect(shown()).toBe('meetings');
  press('ArrowLeft');
  pass(180);
  expect(step()).toContain('step 4 of 19');
});

test('its last button sends what it says, also with Enter, and the chat stays in view', () => {
  const { send, onStop, pass, step, press, button, shown } = tour();
  // Sent to the body, so no button claims Enter and each press moves one step on, 18 in all.
  for (let index = 1; index < 19; index++) press('Enter');
  pass(500);
  expect(step()).toContain('step 19 of 19');
  press('Enter', button('Find 5 leads for me'));
  expect(send).toHaveBeenCalledExactlyOnceWith(
    'Find 5 new leads that match my ideal customer profile',
    false,
  );
  expect(onStop).toHaveBeenCalledOnce();
  expect(shown()).toBe('chat');
});

test('Escape ends it at home, and the view under it hears no key', () => {
  const heard = vi.fn();
  document.addEventListener('keydown', heard);
  const { onStop, press, shown } = tour();
  // A key without an action is withheld from the view as well.
  press('/');
  press('Escape');
  expect(onStop).toHaveBeenCalledOnce();
  expect(shown()).toBe('home');
  expect(heard).not.toHaveBeenCalled();
  // The document outlives the test, so the listener has to go.
  document.removeEventListener('keydown', heard);
});
