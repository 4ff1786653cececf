/*
 * Registers one keydown listener on the window for as long as the calling component is mounted.
 * Handlers deeper in the page run first and can claim a key by preventing its default. Each
 * shortcut handled here does the same.
 */
import { useEffect, useEffectEvent } from 'react';
import { useUI, useUIState } from '../app/ui-state';
import { focusComposer, isTyping, useChat, useIsWorking } from '../chat';

/** The keys that work wherever the user is. */
export function useShortcuts(openCommandBar: () => void): void {
  const ui = useUI();
  const { isActivityOpen } = useUIState();
  const { stop } = useChat();
  const isWorking = useIsWorking();

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    // Whatever was open has taken the key: an Escape that closes a menu stops no agent.
    if (event.defaultPrevented) return;
    // Command or Control, so the same bindings work on each platform.
    const isCommand = event.metaKey || event.ctrlKey;
    if (isCommand && event.key.toLowerCase() === 'k') {
      event.preventDefault();
      openCommandBar();
    } else if (isCommand && event.key === '\\') {
      event.preventDefault();
      ui.showActivity(!isActivityOpen);
    } else if (event.key === '/' && !isCommand && !isTyping()) {
      // Without this the slash would be typed into the composer that has just received the focus.
      event.preventDefault();
      focusComposer();
    } else if (event.key === 'Escape' && isWorking) {
      event.preventDefault();
      void stop();
    }
  });

  useEffect(() => {
    // The effect event reads the latest props and state, so the listener needn't be attached again
    // when they change.
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, []);
}
