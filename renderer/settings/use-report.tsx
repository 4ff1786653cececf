import { briefErrorText, errorText } from '../app/friendly-errors';
import { useTellWhenGone } from '../app/late-answers';
import { usePassing } from '../app/timers';
import { useUI } from '../app/ui-state';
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
}

/** What came of the last thing done in a section. It goes by itself; only a failure stays. */
export function useReport() {
  const [report = null, show] = usePassing<Report>(NOTICE_MS);
  const tellWhenGone = useTellWhenGone();
  const { settle } = useUI();
  return {
    report,
    tell: (text: string, tone: 'success' | 'info' = 'success') => show({ tone, text }),
    fail(error: unknown, fallback?: string, missed?: Missed) {
      show({ tone: 'error', text: errorText(error, fallback) }, Number.POSITIVE_INFINITY);
      if (!missed) return;
      tellWhenGone({
        text: missed.notDone,
        reason: error ? briefErrorText(error) : '',
        action: { label: 'Try again', run: missed.again },
      });
    },
    /** What was refused before is done now. */
    settle,
    clear: () => show(undefined),
  };
}

export function ReportBanner({ report }: { report: Report | null }) {
  return report && <Banner tone={report.tone}>{report.text}</Banner>;
}
