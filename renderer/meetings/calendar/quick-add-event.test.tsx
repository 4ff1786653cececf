// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { fakeBridge, mountSignedIn, typeInto } from '../../app/page-fixture';
import { QuickAddEvent } from './quick-add-event';

test('Enter makes one event, however often it is pressed, and none of a half-written word', async () => {
  // A promise that never settles keeps the creation pending, so the second Enter meets a request
  // that is still under way.
  const apiProxy = vi.fn(() => new Promise<never>(() => {}));
  fakeBridge({ tindral: { apiProxy } });
  const { container } = mountSignedIn(<QuickAddEvent onCreated={() => {}} onCancel={() => {}} />);
  const title = container.querySelector('input')!;
  typeInto(title, '朝食');
  const enter = (isComposing: boolean) => {
    // With isComposing set, Enter confirms a word in an input method and must not submit.
    const init = { key: 'Enter', bubbles: true, isComposing };
    return act(async () => void title.dispatchEvent(new KeyboardEvent('keydown', init)));
  };
  await enter(true);
  expect(apiProxy).not.toHaveBeenCalled();
  // Each press is awaited, so React has rendered the pending state before the next one.
  for (let presses = 0; presses < 2; presses++) await enter(false);
  expect(apiProxy).toHaveBeenCalledOnce();
});
