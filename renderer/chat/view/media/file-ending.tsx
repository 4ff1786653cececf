import styles from './file-ending.module.css';

/** What kind of file it is: PDF, CSV… */
export function FileEnding({ ending }: { ending: string }) {
  return <span className={styles.ending}>{ending || 'file'}</span>;
}
