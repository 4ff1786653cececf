// @vitest-environment happy-dom
import { act, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { Kept } from './in-sight';
import { useTellingMutation } from './late-answers';
import { mountSignedIn, press } from './page-fixture';
import { keyOf, useUI, useUIState } from './ui-state';

/**
 * Requests still open, oldest first. Nothing settles until a test says so, which lets it change
 * the page between asking and answering.
 */
const asked: { resolve: () => void; reject: (error: Error) => void }[] = [];
const send = vi.fn(
  (_text: string) => new Promise<void>((resolve, reject) => void asked.push({ resolve, reject })),
);
/**
 * Ends the oldest open request; tests that want the newest to end first use `asked.pop()` instead.
 * `act` lets React finish what the answer sets off before the test goes on.
 */
const refuse = () => act(async () => asked.shift()!.reject(new Error('Not now.')));
const accept = () => act(async () => asked.shift()!.resolve());

function Writer({ text }: { text: string }) {
  const [isSent, setIsSent] = useState(false);
  const { mutate, error } = useTellingMutation({
    mutationFn: send,
    notDone: (text) => `“${text}” was not sent.`,
  });
  return (
    <>
      <button type="button" onClick={() => mutate(text, { onSuccess: () => setIsSent(true) })}>
        {isSent ? 'Sent' : 'Send'} {text}
      </button>
      {error && <p>{error.message}</p>}
    </>
  );
}

/**
 * Holds the three ways in which a view gets out of sight: the letter is unmounted, the card is
 * hidden, the note is inert. The card's inner `Kept` isn't hidden itself and must learn it from
 * the outer one.
 */
function Page() {
  const { tell } = useUI();
  const [place, setPlace] = useState('both');
  return (
    <>
      {['both', 'none'].map((one) => (
        <button key={one} type="button" onClick={() => setPlace(one)}>
          Show {one}
        </button>
      ))}
      <button type="button" onClick={() => tell({ text: 'News.', isPassing: true })}>
        Tell news
      </button>
      {place === 'both' && <Writer text="letter" />}
      <Kept hidden={place === 'none'}>
        <Kept>
          <Writer text="card" />
        </Kept>
      </Kept>
      <Kept inert={place === 'none'}>
        <Writer text="note" />
      </Kept>
      <Notices />
    </>
  );
}

function Notices() {
  const { notices } = useUIState();
  const { closeNotice } = useUI();
  return notices.map((notice) => (
    <output key={keyOf(notice)}>
      {`${notice.request}: ${notice.text}`}
      <button
        type="button"
        onClick={() => {
          // Closed before it runs again, so that a second refusal comes as a new notice at the end
          // of the list.
          closeNotice(notice);
          notice.action?.run();
        }}
      >
        Again: {String(notice.request)}
      </button>
    </output>
  ));
}

/**
 * Reads just the first text of each notice, leaving out the label of its button.
 */
const told = () =>
  [...document.querySelectorAll('output')].map((line) => line.firstChild?.textContent);

test('a refusal is told where its view is left or hidden, until that shows it, and sends the same again', async () => {
  mountSignedIn(<Page />);
  await press('Send letter');
  await refuse();
  expect([told(), document.querySelector('p')?.textContent]).toEqual([[], 'Not now.']);

  for (const text of ['letter', 'card', 'note']) await press(`Send ${text}`);
  await press('Show none');
  await press('Tell news');
  // Goes through a copy, since `refuse` shortens `asked`: over the array itself, three requests
  // would give only two rounds.
  for (const _ of [...asked]) await refuse();
  const [letter, card, note] = ['letter', 'card', 'note'].map(
    (text) => `${text}: “${text}” was not sent.`,
  );
  // The passing "News." is no longer among them.
  expect(told()).toEqual([letter, card, note]);

  send.mockClear();
  await press('Again: letter');
  await press('Again: card');
  expect(send.mock.calls.map(([text]) => text)).toEqual(['letter', 'card']);
  await refuse();
  await accept();
  // The letter was refused again and moved behind the note; the card was accepted and is gone.
  expect(told()).toEqual([note, letter]);

  await press('Show both');
  // The note is in sight again and closes its own notice. The letter's `Writer` is a new one that
  // knows nothing of the old refusal, so that notice stays until a letter is sent.
  expect(told()).toEqual([letter]);
  // The label shows that the success reached the card while it was hidden.
  await press('Sent card');
  await press('Send letter');
  await accept();
  await accept();
  expect(told()).toEqual([]);
});

test('what was done meanwhile is not told as failed', async () => {
  mountSignedIn(<Page />);
  await press('Send letter');
  await press('Show none');
  await press('Show both');
  await press('Send letter');
  await press('Show none');
  // The second letter is done first. The refusal of the first, which comes later, is then out of
  // date and has to stay silent.
  await act(async () => asked.pop()!.resolve());
  await refuse();
  expect(told()).toEqual([]);
});

/**
 * Asks one mutation three times in a single click, so only "note" is the latest request.
 */
function Basket() {
  const { mutate } = useTellingMutation({
    mutationFn: send,
    notDone: () => 'It was not sent.',
  });
  return (
    <button type="button" onClick={() => ['letter', 'card', 'note'].map((text) => mutate(text))}>
      Send all
    </button>
  );
}

test('a view shows only the end of what it was asked for last, so notices tell of the others, each with its text', async () => {
  mountSignedIn(
    <>
      <Basket />
      <Notices />
    </>,
  );
  await press('Send all');
  for (const _ of [...asked]) await refuse();
  expect(told()).toEqual(['letter: It was not sent.', 'card: It was not sent.']);

  await press('Send all');
  // All three share one sentence, yet the success of "note" must not silence the refusals of the
  // others. Those also replace their earlier notices rather than doubling them.
  await act(async () => asked.pop()!.resolve());
  for (const _ of [...asked]) await refuse();
  expect(told()).toEqual(['letter: It was not sent.', 'card: It was not sent.']);
});
