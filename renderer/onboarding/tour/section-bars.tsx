/*
 * Draws what sectionProgress makes of the step index, one bar per section, hidden from screen
 * readers.
 */
import styles from './section-bars.module.css';
import { sectionProgress } from './tour-layout';

/** How far the tour is, a bar for each section. */
export function SectionBars({ index, section }: { index: number; section?: string }) {
  // A fill of 0.4 becomes a width of 40%.
  return (
    <div className={styles.sections} aria-hidden>
      {section && <small>{section}</small>}
      <div className={styles.bars}>
        {sectionProgress(index).map(({ section: name, state, filled }) => (
          <span key={name} data-state={state}>
            <span style={{ width: `${filled * 100}%` }} />
          </span>
        ))}
      </div>
    </div>
  );
}
