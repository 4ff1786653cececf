import { useEffect, useRef } from 'react';
import { usePassing } from '../../../app/timers';
import { stripMarkdown, useIsWorking, useLatestReplyId, useMessage } from '../../core';
import styles from './transcript.module.css';

const SPOKEN_MS = 1_000;
const SPOKEN_WHOLE = 200;
const LONGEST_SPOKEN = 300;

/** Tells a screen reader how a reply stands: that it has begun, and then what it begins with. */
export function Announcer() {
  const isWorking = useIsWorking();
  const reply = useMessage(useLatestReplyId() ?? '');
  // What was read out stands in the transcript; nobody should come upon it twice.
  const [news, tell] = usePassing<string>(SPOKEN_MS);
  const wasWorking = useRef(isWorking);
  const text = reply?.content ?? '';

  useEffect(() => {
    if (wasWorking.current === isWorking) return;
    wasWorking.current = isWorking;
    tell(isWorking ? 'Agent is working' : beginningOf(text));
  }, [isWorking, text, tell]);

  return (
    <p className={styles.announcer} role="status">
      {news}
    </p>
  );
}

/** A short text whole; of a long one the first sentence: the rest is there to be read at leisure. */
export function beginningOf(markdown: string): string {
  // The marks of headings, quotes and lists would be read out.
  const text = stripMarkdown(markdown).replace(/^(?:[#>*+-]+ +)+/gm, '');
  if (text.length <= SPOKEN_WHOLE) return text;
  const [firstLine = ''] = text.trim().split('\n');
  const sentence = /^.+?[.!?…:](?=\s|$)/.exec(firstLine)?.[0] ?? firstLine;
  return sentence.length <= LONGEST_SPOKEN
    ? sentence
    : `${sentence.slice(0, LONGEST_SPOKEN).replace(/\s\S*$/, '')}…`;
}
