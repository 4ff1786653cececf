import { CopyButton } from '../copy-button';
import styles from './markdown.module.css';

export function CodeBlock({ language, children }: { language?: string; children: string }) {
  const code = children.replace(/\n$/, '');
  // Drafts of e-mails come so: nobody wants to scroll sideways through a letter.
  const isProse = !language || language === 'text';
  return (
    <figure className={styles.codeBlock} data-prose={isProse || undefined}>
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
