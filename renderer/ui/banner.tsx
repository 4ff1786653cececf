import { CircleAlert, CircleCheck, Info, type LucideIcon, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import styles from './banner.module.css';

type Tone = 'error' | 'warning' | 'success' | 'info';

const ICONS: Record<Tone, LucideIcon> = {
  error: CircleAlert,
  warning: TriangleAlert,
  success: CircleCheck,
  info: Info,
};

interface Props {
  tone: Tone;
  children: ReactNode;
  /** A button at the end, for what can be done about it. */
  action?: ReactNode;
  className?: string;
}

/** A message in the flow of the page, read out when it appears. */
export function Banner({ tone, children, action, className = '' }: Props) {
  const Icon = ICONS[tone];
  return (
    <div
      className={`${styles.banner} ${className}`}
      data-tone={tone}
      role={tone === 'error' ? 'alert' : 'status'}
    >
      <Icon size={16} aria-hidden />
      <span className={styles.text}>{children}</span>
      {action}
    </div>
  );
}
