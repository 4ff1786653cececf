import type { ReactNode } from 'react';
import styles from './outside-link.module.css';

interface Props {
  href: string | null | undefined;
  children: ReactNode;
  className?: string;
}

/**
 * Leads out of the application, to the system's browser or mail program. Addresses come from
 * elsewhere: one that is neither https nor mail is plain text.
 */
export function OutsideLink({ href, children, className = '' }: Props) {
  if (!leadsOutside(href)) return <span className={className}>{children}</span>;
  return (
    <a
      href={href}
      target="_blank"
      rel="noopener noreferrer"
      className={`${styles.link} ${className}`}
    >
      {children}
    </a>
  );
}

function leadsOutside(href: string | null | undefined): href is string {
  return !!href && URL.canParse(href) && ['https:', 'mailto:'].includes(new URL(href).protocol);
}
