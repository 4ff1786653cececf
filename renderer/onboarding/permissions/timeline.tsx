import { Mark } from './permission-list';
import type { GuideState } from './permissions-guide';
import { PERMS } from './perms';
import styles from './timeline.module.css';

/** The permissions as small steps in a row. */
export function Timeline(props: { state: GuideState; onChoose: (index: number) => void }) {
  const { perms, focusedIdx, justGranted } = props.state;
  const isGranted = (index: number) => perms[PERMS[index]!.key] === 'granted';
  return (
    <ol className={styles.steps}>
      {PERMS.map(({ key, label }, index) => (
        <li key={key} data-reached={index > 0 && isGranted(index - 1)}>
          <button
            type="button"
            aria-current={index === focusedIdx && 'step'}
            onClick={() => props.onChoose(index)}
          >
            <Mark number={index + 1} isGranted={isGranted(index)} isNew={justGranted.has(key)} />
            {label}
          </button>
        </li>
      ))}
    </ol>
  );
}
