// @vitest-environment happy-dom
import { act, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { Kept } from './in-sight';
import { useTellingMutation } from './late-answers';
import { mountSignedIn, press, Told } from './page-fixture';
import { useUI, useUIState } from './ui-state';

const answers: ((error?: Error) => void)[] = [];
const send = vi.fn(
  (_text: string) =>
    new Promise<void>((resolve, reject) =>
      answers.push((error) => (error ? reject(error) : resolve())),
    ),
);
const refuse = () => act(async () => answers.shift()!(new Error('Not now.')));

function Writer({ text }: { text: string }) {
  const { mutate, error } = useTellingMutation({
    mutationFn: send,
    notDone: (text) => `“${text}” was not sent.`,
  });
  return (
    <>
      <button type="button" onClick={() => mutate(text)}>
        Send {text}
      </button>
      {error && <p>{error.message}</p>}
    </>
  );
}

function Page() {
  const { notices } = useUIState();
  const { tell, closeNotice } = useUI();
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
        <Writer text="card" />
      </Kept>
      {notices.map((notice) => (
        <output key={notice.text}>
          {notice.text}
          <button
            type="button"
            onClick={() => {
              closeNotice(notice);
              notice.action?.run();
            }}
          >
            Again: {notice.text}
          </button>
        </output>
      ))}
    </>
  );
}

const told = () =>
  [...document.querySelectorAll('output')].map((line) => line.firstChild?.textContent);

test('a refusal is told where its view is left or hidden, until that shows it, and sends the same again', async () => {
  mountSignedIn(<Page />);
  await press('Send letter');
  await refuse();
  expect([told(), document.querySelector('p')?.textContent]).toEqual([[], 'Not now.']);

  await press('Send letter');
  await press('Send card');
  await press('Show none');
  await press('Tell news');
  await refuse();
  await refuse();
  const letter = '“letter” was not sent.';
  expect(told()).toEqual([letter, '“card” was not sent.']);

  send.mockClear();
  await press(`Again: ${letter}`);
  expect(send.mock.calls.map(([text]) => text)).toEqual(['letter']);
  await refuse();
  expect(told()).toContain(letter);

  await press('Show both');
  expect(told()).toEqual([letter]);
  await press('Send letter');
  await act(async () => answers.shift()!());
  expect(told()).toEqual([]);
});

function Pair() {
  const { mutate } = useTellingMutation({
    mutationFn: send,
    notDone: (text) => `“${text}” was not sent.`,
  });
  return (
    <button type="button" onClick={() => ['letter', 'card'].map((text) => mutate(text))}>
      Send both
    </button>
  );
}

test('a view that was asked for two things shows the end of the last, so a notice tells of the first', async () => {
  mountSignedIn(
    <>
      <Pair />
      <Told />
    </>,
  );
  await press('Send both');
  await refuse();
  await refuse();
  expect(told()).toEqual(['“letter” was not sent. Not now.']);
});
