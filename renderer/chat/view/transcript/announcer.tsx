import { useEffect, useRef, useState } from 'react';
import { stripMarkdown, useIsWorking, useLatestReplyId, useMessage } from '../../core';
import styles from './transcript.module.css';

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

  return (
    <p className={styles.announcer} role="status">
      {news}
    </p>
  );
}
