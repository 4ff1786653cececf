import { errorText } from '../app/friendly-errors';
import { usePassing } from '../app/timers';
import { Banner } from '../ui';

interface Report {
  tone: 'success' | 'info' | 'error';
  text: string;
}

const NOTICE_MS = 3_000;

/** What came of the last thing done in a section. It goes by itself; only a failure stays. */
export function useReport() {
  const [report = null, show] = usePassing<Report>(NOTICE_MS);
  return {
    report,
    tell: (text: string, tone: 'success' | 'info' = 'success') => show({ tone, text }),
    fail: (error: unknown, fallback?: string) =>
      show({ tone: 'error', text: errorText(error, fallback) }, Number.POSITIVE_INFINITY),
    clear: () => show(undefined),
  };
}

export function ReportBanner({ report }: { report: Report | null }) {
  return report && <Banner tone={report.tone}>{report.text}</Banner>;
}
