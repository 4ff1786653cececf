import { act, type ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { onTestFinished, vi } from 'vitest';
import type { BridgeApi } from '../../bridge';
import { QueryProvider } from './queries';
import { UIProvider, useUIState } from './ui-state';

/** Shows an element in the test's page until the test ends. */
export function mount(element: ReactNode) {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const container = document.body.appendChild(document.createElement('div'));
  const root = createRoot(container);
  act(() => root.render(element));
  const unmount = () => act(() => root.unmount());
  onTestFinished(() => {
    unmount();
    container.remove();
  });
  return { container, unmount, render: (next: ReactNode) => act(() => root.render(next)) };
}

/** An element as a part of the main view, which knows its user. */
export const signedIn = (element: ReactNode) => (
  <UIProvider user={{ id: 'ada', email: '' }} send={async () => true}>
    <QueryProvider>{element}</QueryProvider>
  </UIProvider>
);

export const mountSignedIn = (element: ReactNode) => mount(signedIn(element));

/** Fills a field in as a person would. */
export function typeInto(field: HTMLInputElement | HTMLTextAreaElement, text: string): void {
  // React watches the property of the instance: only the prototype's setter counts as typing.
  Reflect.set(Object.getPrototypeOf(field), 'value', text, field);
  act(() => void field.dispatchEvent(new Event('input', { bubbles: true })));
}

/** Shows what the user is told in passing, as the window does. */
export function Told() {
  const { text, reason } = useUIState().notices.at(-1) ?? {};
  return <output>{[text, reason].filter(Boolean).join(' ')}</output>;
}

export const told = () => document.querySelector('output')?.textContent;

/** The button of this name, the one in front where there are several. */
export const buttonNamed = (name: string) =>
  [...document.querySelectorAll('button')].findLast(
    (it) => (it.getAttribute('aria-label') ?? it.textContent) === name,
  );

export const press = (name: string) => act(async () => buttonNamed(name)!.click());

/** Gives the page the members of the bridge that a test needs. */
export function fakeBridge(api: { [Name in keyof BridgeApi]?: Partial<BridgeApi[Name]> }) {
  vi.stubGlobal('api', api);
}

/** An event of the bridge: what the page subscribes with, and how a test sends it. */
export function fakeEvent<Payload>() {
  const callbacks = new Set<(payload: Payload) => void>();
  return {
    subscribe: (callback: (payload: Payload) => void) => {
      callbacks.add(callback);
      return () => {
        callbacks.delete(callback);
      };
    },
    send: (payload: Payload) =>
      act(() => {
        for (const callback of callbacks) callback(payload);
      }),
  };
}
