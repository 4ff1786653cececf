import { briefErrorText, errorText } from '../app/friendly-errors';
import { useTellWhenGone } from '../app/late-answers';
import { usePassing } from '../app/timers';
import { Banner } from '../ui';

interface Report {
  tone: 'success' | 'info' | 'error';
  text: string;
}

const NOTICE_MS = 3_000;

/** For a refusal that comes when its section is closed. */
interface Missed {
  /** What it means, and for whom or what: "ada@example.com is still connected to Gmail." */
  notDone: string;
  /** Asks for the same once more. */
  again: () => unknown;
  /** What that would send, where it differs each time. */
  request?: unknown;
}

/** What came of the last thing done in a section. It goes by itself; only a failure stays. */
export function useReport() {
  const [report = null, show] = usePassing<Report>(NOTICE_MS);
  const tellWhenGone = useTellWhenGone();
  return {
    report,
    tell: (text: string, tone: 'success' | 'info' = 'success') => show({ tone, text }),
    fail(error: unknown, fallback?: string, missed?: Missed) {
      show({ tone: 'error', text: errorText(error, fallback) }, Number.POSITIVE_INFINITY);
      if (!missed) return;
      const text = [missed.notDone, error ? briefErrorText(error) : ''].join(' ').trim();
      tellWhenGone({
        text,
        action: { label: 'Try again', run: missed.again },
        request: missed.request,
      });
    },
    clear: () => show(undefined),
  };
}

export function ReportBanner({ report }: { report: Report | null }) {
  return report && <Banner tone={report.tone}>{report.text}</Banner>;
}
