import { drawn, nextFrame, timeOf, watchChanges } from '../../app/bench-fixture';
import './bridge-fixture';
import { useEffect } from 'react';
import { createRoot } from 'react-dom/client';
import '../../app/global.css';
import { installPalette } from '../../app/theme';
import { UIProvider } from '../../app/ui-state';
import { AppProvider, useActiveConversationId, useChat } from '../core';
import type { Chat } from '../core/chat';
import type { ChatMessage } from '../core/types';
import { Composer } from '../view/composer/composer';
import { Transcript } from '../view/transcript/transcript';
import { say } from './bridge-fixture';
import { textOf } from './texts-fixture';

const MESSAGES = 100;
const LONG = 3_000;

let chat: Chat;
function Screen() {
  chat = useChat();
  useEffect(() => void Object.assign(window, { bench: { open, fill, type, stream } }), []);
  return (
    <div style={{ display: 'flex', flexDirection: 'column', height: '100vh' }}>
      <Transcript key={useActiveConversationId()} />
      <Composer isShown />
    </div>
  );
}

installPalette();
createRoot(document.getElementById('root')!).render(
  <AppProvider userId="bench">
    <UIProvider user={{ id: 'bench', email: '' }} send={async () => true}>
      <Screen />
    </UIProvider>
  </AppProvider>,
);

/**
 * Milliseconds from choosing a conversation of 100 long messages to its first picture, and until
 * all of it is drawn and the page at rest.
 */
async function open(): Promise<{ first: number; all: number }> {
  const { conversations, transcripts } = chat;
  const full = conversations.create();
  transcripts.change(full.id, () => said(MESSAGES, LONG));
  transcripts.saveAll();
  conversations.create();
  await drawn();
  const start = performance.now();
  conversations.switchTo(full.id);
  await drawn();
  const first = performance.now() - start;
  while (document.querySelectorAll('article').length < MESSAGES) await nextFrame();
  return { first, all: performance.now() - start };
}

const said = (count: number, length: number): ChatMessage[] =>
  Array.from({ length: count }, (_, index) => ({
    id: crypto.randomUUID(),
    type: index % 2 ? 'agent' : 'user',
    status: 'result',
    content: textOf(length),
    timestamp: new Date(),
  }));

/** Lets the open conversation grow to this many messages. */
async function fill(count: number): Promise<void> {
  const { conversations, transcripts } = chat;
  transcripts.change(conversations.activeConversationId.value!, () => said(count, 200));
  await drawn();
}

/** What each letter costs that one types. */
function type(): number[] {
  return Array.from({ length: 50 }, () => {
    const text = `${chat.composer.text.value}a`;
    return timeOf(() => chat.composer.setText(text));
  });
}

/**
 * What each step of 40 characters costs when a reply has grown to this length, layout included, and how
 * many of the other messages were touched meanwhile.
 */
async function stream(reached: number): Promise<{ steps: number[]; touched: number }> {
  const conversationId = chat.conversations.activeConversationId.value!;
  const runId = crypto.randomUUID();
  const tell = (type: 'progress' | 'result', content: string) =>
    say({ type, content: `${runId} ${content}`, runId, sessionKey: conversationId });
  const count = document.querySelectorAll('article').length;
  // Warm: what a reply costs once it has been growing for a while.
  for (let length = reached - 1_000; length < reached; length += 40) {
    tell('progress', textOf(length));
    await drawn();
  }
  while (document.querySelectorAll('article').length === count) await nextFrame();

  const growing = [...document.querySelectorAll('article')].at(-1)!;
  const changes = watchChanges('article');
  const steps: number[] = [];
  const clock = measureFrames();
  for (let length = reached; length < reached + 4_000; length += 40) {
    const text = textOf(length);
    clock.spent = 0;
    clock.measure(() => tell('progress', text));
    await drawn();
    steps.push(clock.spent);
  }
  clock.end();
  const touched = changes.end();
  touched.delete(growing);
  tell('result', textOf(reached + 4_000));
  while (document.querySelector('[data-growing]')) await nextFrame();
  return { steps, touched: touched.size };
}

/** Makes React finish within the frame that began the work, so that all of its time counts. */
function measureFrames() {
  const original = window.requestAnimationFrame;
  const clock = {
    spent: 0,
    measure(work: () => void) {
      clock.spent += timeOf(work);
    },
    end() {
      window.requestAnimationFrame = original;
    },
  };
  window.requestAnimationFrame = (callback) =>
    original.call(window, (time) => clock.measure(() => callback(time)));
  return clock;
}
