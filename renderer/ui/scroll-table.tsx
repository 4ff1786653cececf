import { type ReactNode, type Ref, useEffect, useRef, useState } from 'react';
import styles from './scroll-table.module.css';

interface Props {
  /** The table's name for screen readers. */
  label: string;
  /** `thead` and `tbody`. */
  children: ReactNode;
  className?: string;
  /** The element that scrolls, for long tables that draw only the rows in sight. */
  scrollRef?: Ref<HTMLDivElement>;
}

/**
 * A table that may be wider than its place: the head and the first column stay in sight, and a shade
 * at the right edge tells that there is more.
 */
export function ScrollTable({ label, children, className = '', scrollRef }: Props) {
  const table = useRef<HTMLTableElement>(null);
  const { isScrolled, hasMore, isScrollable } = useEdges(table);
  return (
    <div
      className={`${styles.frame} ${className}`}
      data-scrolled={isScrolled || undefined}
      data-more={hasMore || undefined}
    >
      <section
        ref={scrollRef}
        className={styles.scroller}
        aria-label={label}
        // The arrow keys scroll what has the focus.
        tabIndex={isScrollable ? 0 : undefined}
      >
        <table ref={table} className={styles.table} aria-label={label}>
          {children}
        </table>
      </section>
    </div>
  );
}

function useEdges(table: React.RefObject<HTMLTableElement | null>) {
  const [edges, setEdges] = useState({ isScrolled: false, hasMore: false, isScrollable: false });
  useEffect(() => {
    const scroller = table.current?.parentElement;
    if (!table.current || !scroller) return;
    const measure = () => {
      const { scrollLeft, scrollWidth, clientWidth } = scroller;
      const next = {
        isScrolled: scrollLeft > 1,
        hasMore: scrollLeft + clientWidth < scrollWidth - 1,
        isScrollable: scrollWidth > clientWidth + 1,
      };
      setEdges((before) =>
        before.isScrolled === next.isScrolled &&
        before.hasMore === next.hasMore &&
        before.isScrollable === next.isScrollable
          ? before
          : next,
      );
    };
    const observer = new ResizeObserver(measure);
    observer.observe(table.current);
    observer.observe(scroller);
    scroller.addEventListener('scroll', measure, { passive: true });
    return () => {
      observer.disconnect();
      scroller.removeEventListener('scroll', measure);
    };
  }, [table]);
  return edges;
}
