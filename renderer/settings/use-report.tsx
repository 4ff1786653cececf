import { useEffect, useState } from 'react';
import { errorText } from '../app/friendly-errors';
import { Banner } from '../ui';

interface Report {
  tone: 'success' | 'info' | 'error';
  text: string;
}

const NOTICE_MS = 3_000;

/** What came of the last thing done in a section. It goes by itself; only a failure stays. */
export function useReport() {
  const [report, setReport] = useState<Report | null>(null);
  useEffect(() => {
    if (!report || report.tone === 'error') return;
    const timer = setTimeout(() => setReport(null), NOTICE_MS);
    return () => clearTimeout(timer);
  }, [report]);
  return {
    report,
    tell: (text: string, tone: 'success' | 'info' = 'success') => setReport({ tone, text }),
    fail: (error: unknown, fallback?: string) =>
      setReport({ tone: 'error', text: errorText(error, fallback) }),
    clear: () => setReport(null),
  };
}

export function ReportBanner({ report }: { report: Report | null }) {
  return report && <Banner tone={report.tone}>{report.text}</Banner>;
}
