/*
 * Sorts links by their address. What `parseInAppLink` recognises becomes a link that moves the UI
 * to a tab, campaign or dataset; the rest becomes an ordinary anchor that asks for a new window.
 */
import type { ComponentProps, MouseEvent, ReactNode } from 'react';
import { useUI } from '../../../app/ui-state';
import { type InAppLinkTarget, parseInAppLink } from './addresses';

/** Leads to a place in the application, or out of it. */
export function Link({ href = '', children, ...rest }: ComponentProps<'a'>) {
  const target = parseInAppLink(href);
  if (target) {
    return (
      <InAppLink href={href} leadsTo={target}>
        {children}
      </InAppLink>
    );
  }
  // `rest` is spread first, so that nothing in it can replace the address, `target` or `rel`.
  return (
    <a
      {...rest}
      // One without a scheme would lead to our own page.
      href={URL.canParse(href) ? href : undefined}
      target="_blank"
      rel="noopener noreferrer"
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
    // Otherwise the browser would follow the address too, after the UI has moved.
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
