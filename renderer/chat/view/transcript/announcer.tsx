import { useEffect, useRef, useState } from 'react';
import { stripMarkdown, useIsWorking, useLatestReplyId, useMessage } from '../../core';
import styles from './transcript.module.css';

const SPOKEN_MS = 1_000;

/** Tells a screen reader how a reply stands: that it has begun, and then the whole of it. */
export function Announcer() {
  const isWorking = useIsWorking();
  const reply = useMessage(useLatestReplyId() ?? '');
  const [news, setNews] = useState('');
  const wasWorking = useRef(isWorking);
  const text = reply?.content ?? '';

  useEffect(() => {
    if (wasWorking.current === isWorking) return;
    wasWorking.current = isWorking;
    setNews(isWorking ? 'Agent is working' : stripMarkdown(text));
  }, [isWorking, text]);

  // What was read out stands in the transcript; nobody should come upon it twice.
  useEffect(() => {
    if (!news) return;
    const timer = setTimeout(() => setNews(''), SPOKEN_MS);
    return () => clearTimeout(timer);
  }, [news]);

  return (
    <p className={styles.announcer} role="status">
      {news}
    </p>
  );
}
