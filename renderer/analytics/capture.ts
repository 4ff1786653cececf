/*
 * Listens for clicks, page errors, unhandled rejections and console errors, and turns them into
 * actions for the report queue. The queue is sent on a timer while listening and once more when it
 * ends; a page that is being hidden hands it to the main process instead.
 */
import { useEffect } from 'react';
import type { AnalyticsAction } from '../../bridge/analytics';
import { consoleText, RecentErrors, sanitizeErrorMessage } from '../../bridge/shared/error-text';
import { messageOf } from '../../bridge/shared/message-of';
import { describeClick } from './describe-click';
import { flush, keepForLater, loadPlatformInfo, logAction } from './reports';

const FLUSH_INTERVAL_MS = 5000;

/** Reports clicks and errors as long as the component that uses it is shown. */
export function useDesktopAnalytics(): void {
  // The function is itself the effect: it runs once on mount, and what it returns undoes
  // everything on unmount.
  useEffect(capture, []);
}

function capture(): () => void {
  loadPlatformInfo();
  const timer = setInterval(() => void flush(), FLUSH_INTERVAL_MS);
  // One signal for all window listeners, so a single abort removes them together.
  const listening = new AbortController();
  const { signal } = listening;

  const onClick = (event: MouseEvent) => {
    const action = describeClick(event);
    if (action) logAction(action);
  };
  // Before any screen can stop it.
  window.addEventListener('click', onClick, { capture: true, signal });
  window.addEventListener('error', reportPageError, { signal });
  window.addEventListener(
    'unhandledrejection',
    ({ reason }) =>
      reportError('unhandled_promise_rejection', reason ? messageOf(reason) : 'Unknown'),
    { signal },
  );
  window.addEventListener('pagehide', keepForLater, { signal });
  const releaseConsole = hearConsole();

  // Sends last, after the sources are shut off, so nothing more is captured from here while the
  // rest goes out.
  return () => {
    clearInterval(timer);
    listening.abort();
    releaseConsole();
    void flush();
  };
}

function reportPageError({ message, filename, lineno, colno, error }: ErrorEvent): void {
  reportError('javascript_error', message, {
    filename,
    line_number: lineno,
    column_number: colno,
    ...(error?.stack && { stack: sanitizeErrorMessage(error.stack) }),
  });
}

function reportError(type: string, message: string, metadata?: AnalyticsAction['metadata']): void {
  logAction({
    action_type: 'error',
    item_type: 'system',
    item_id: type,
    success: false,
    error_message: sanitizeErrorMessage(message),
    metadata,
  });
}

/** Reports what is written to the console as an error, but nothing that reporting writes there. */
function hearConsole(): () => void {
  // Whatever was installed before is kept, both to go on writing and to be put back at the end.
  const write = console.error;
  const recent = new RecentErrors();
  // Without this flag an error logged while reporting would be reported in turn and could go on
  // without end. It covers synchronous work only.
  let isReporting = false;
  console.error = (...args: unknown[]) => {
    // Written first, so the message appears whatever becomes of the report.
    write(...args);
    if (isReporting) return;
    isReporting = true;
    try {
      const text = consoleText(args);
      if (recent.admit(text)) reportError('console_error', text);
    } finally {
      isReporting = false;
    }
  };
  return () => {
    console.error = write;
  };
}
