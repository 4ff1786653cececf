import { useMemo } from 'react';
import content from './content.module.css';
import { sanitize } from './sanitize';

/** An e-mail as its reader sees it. Its links lead nowhere, but tell where they would. */
export function EmailPreview({ html }: { html: string }) {
  const shown = useMemo(() => withoutLinks(sanitize(html)), [html]);
  // biome-ignore lint/security/noDangerouslySetInnerHtml: it has just been made safe
  return <div className={content.content} dangerouslySetInnerHTML={{ __html: shown }} />;
}

function withoutLinks(html: string): string {
  const template = document.createElement('template');
  template.innerHTML = html;
  for (const link of template.content.querySelectorAll('a[href]')) {
    link.setAttribute('title', link.getAttribute('href') ?? '');
    link.removeAttribute('href');
  }
  return template.innerHTML;
}
