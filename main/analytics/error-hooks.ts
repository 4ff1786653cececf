import { AsyncLocalStorage } from 'node:async_hooks';
import { consoleText, RecentErrors } from '../../bridge/shared/error-text';
import { messageOf } from '../../bridge/shared/message-of';

type ReportError = (type: string, message: string, context?: { stack?: string }) => void;

/** What goes on in here is written to the console without being reported. */
const unheard = new AsyncLocalStorage<true>();

/** Runs work whose own errors must not come back as new reports, later parts of it included. */
export const runUnheard = <T>(work: () => T): T => unheard.run(true, work);

/** Errors from before there was somebody to report them to. */
const early: Parameters<ReportError>[] = [];
let report: ReportError = (...entry) => void early.push(entry);

/** From now on errors go to `reporter`, the earlier ones first. */
export function reportErrorsTo(reporter: ReportError): void {
  for (const entry of early.splice(0)) reporter(...entry);
  report = reporter;
}

/**
 * An error that nobody caught is written down and reported, and the application goes on: a day's work
 * is worth more than a clean exit. So is what is written to the console as an error.
 */
export function captureErrors(): void {
  // Whoever read the output may have gone. Writing that down would fail again, and so without end.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
  process.on('uncaughtException', (error) =>
    hear('uncaught_exception', 'Uncaught exception:', error),
  );
  process.on('unhandledRejection', (reason) =>
    hear('unhandled_rejection', 'Unhandled rejection:', reason),
  );
  hearConsole(console);
}

function hear(type: string, heading: string, error: unknown): void {
  runUnheard(() => {
    console.error(heading, error);
    const stack = error instanceof Error && error.stack;
    report(type, messageOf(error), stack ? { stack } : undefined);
  });
}

export function hearConsole(target: Pick<Console, 'error'>): void {
  const write = target.error.bind(target);
  const recent = new RecentErrors();
  target.error = (...args: unknown[]) => {
    write(...args);
    if (unheard.getStore()) return;
    const text = consoleText(args);
    const isAboutReports = /\[AnalyticsLogger\]|\/analytics\/log-action/.test(text);
    if (!isAboutReports && recent.admit(text)) runUnheard(() => report('console_error', text));
  };
}
