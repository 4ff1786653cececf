import { CopyButton } from '../copy-button';
import styles from './markdown.module.css';

export function CodeBlock({ language, children }: { language?: string; children: string }) {
  const code = children.replace(/\n$/, '');
  return (
    <figure className={styles.codeBlock}>
      <figcaption>
        <span>{language ?? 'text'}</span>
        <CopyButton text={code} label="Copy code" />
      </figcaption>
      <pre>
        <code>{code}</code>
      </pre>
    </figure>
  );
}
