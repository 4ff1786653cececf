// @vitest-environment happy-dom
import { act, useLayoutEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { onDemand } from './on-demand';
import { mount } from './page-fixture';

const Screen = () => <p>loaded</p>;

/** Something beside it that takes its time before the page is done drawing. */
function Sibling({ onDrawn }: { onDrawn: () => void }) {
  useLayoutEffect(onDrawn);
  return null;
}

test('what arrives while its place is being drawn shows all the same', async () => {
  let idle = () => {};
  vi.stubGlobal('requestIdleCallback', (callback: () => void) => {
    idle = callback;
  });
  // Resolves at once, as a module does that is there already.
  const load = () => ({
    // biome-ignore lint/suspicious/noThenProperty: a promise would resolve later
    then(done: (screen: typeof Screen) => void) {
      done(Screen);
      return Promise.resolve();
    },
  });
  const Later = onDemand(load as never, 'loading');
  const { container } = mount(
    <>
      <Later />
      <Sibling onDrawn={() => idle()} />
    </>,
  );
  await act(async () => {});
  expect(container.textContent).toBe('loaded');
});
