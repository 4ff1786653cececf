import { type ComponentProps, isValidElement, type MouseEvent, type ReactNode } from 'react';
import type { Components } from 'react-markdown';
import { useUI } from '../../../app/ui-state';
import { type InAppLinkTarget, parseInAppLink } from './addresses';
import { CodeBlock } from './code-block';
import styles from './markdown.module.css';
import { RemoteImage } from './remote-image';

/** How the elements of a text are drawn, where a stylesheet alone doesn't do. */
export const elements: Components = {
  a: ({ node: _, ...props }) => <Link {...props} />,
  img: ({ src, alt }) => <RemoteImage src={typeof src === 'string' ? src : ''} alt={alt ?? ''} />,
  pre: ({ children }) => {
    const code = isValidElement<ComponentProps<'code'>>(children) ? children.props : {};
    const language = /language-(\S+)/.exec(code.className ?? '')?.[1];
    return <CodeBlock language={language}>{String(code.children ?? '')}</CodeBlock>;
  },
  table: ({ node: _, ...props }) => (
    <div className={styles.tableBox}>
      <table {...props} />
    </div>
  ),
};

function Link({ href = '', children, ...rest }: ComponentProps<'a'>) {
  const target = parseInAppLink(href);
  if (target) {
    return (
      <InAppLink href={href} leadsTo={target}>
        {children}
      </InAppLink>
    );
  }
  // Footnotes lead to places in the text itself.
  if (href.startsWith('#')) {
    return (
      <a {...rest} href={href}>
        {children}
      </a>
    );
  }
  return (
    <a
      {...rest}
      href={href || undefined}
      target="_blank"
      rel="noopener noreferrer"
      onClick={(event) => openOutside(event, href)}
    >
      {children}
    </a>
  );
}

function InAppLink({
  href,
  leadsTo,
  children,
}: {
  href: string;
  leadsTo: InAppLinkTarget;
  children: ReactNode;
}) {
  const ui = useUI();
  const open = (event: MouseEvent) => {
    event.preventDefault();
    if (leadsTo.kind === 'tab') ui.setActiveSidebarItem(leadsTo.tab);
    else if (leadsTo.kind === 'campaign') ui.openCampaign(leadsTo.id);
    else ui.openDatasetFromAccounts(leadsTo.id);
  };
  return (
    <a href={href} onClick={open}>
      {children}
    </a>
  );
}

function openOutside(event: MouseEvent, href: string) {
  event.preventDefault();
  if (!URL.canParse(href)) return;
  window.api
    .openExternal(href)
    .catch((error) => console.error('[Chat] The link could not be opened:', error));
}
