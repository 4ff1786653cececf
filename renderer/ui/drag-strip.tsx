import styles from './drag-strip.module.css';

/** By the top of each screen one moves the window, which has no frame. */
export const DragStrip = () => <div className={styles.strip} />;
