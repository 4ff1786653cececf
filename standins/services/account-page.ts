import { DEMO_USER } from './demo';
import { escapeHtml, shell } from './page';

interface Question {
  title: string;
  /** As HTML. */
  lead: string;
  /** Where the answer goes: `email`, `name` if it is asked for, or the `choice` "cancel". */
  action: string;
  /** What goes along with the answer. */
  carried: object;
  /** Accounts to choose from beside the demo user's. */
  others?: { name: string; email: string }[];
  withName?: boolean;
  confirm: string;
  /** What was wrong with the last answer. */
  error: string;
  footer: string;
}

/** Google's page for choosing an account, played locally. */
export function accountPage({ title, lead, action, carried, others = [], ...rest }: Question) {
  const { withName, confirm, error, footer } = rest;
  const hidden = Object.entries(carried)
    .map(([name, value]) => `<input type="hidden" name="${name}" value="${escapeHtml(value)}">`)
    .join('');
  const form = (content: string) =>
    `<form method="post" action="${action}">${hidden}${content}</form>`;
  const own = { name: `${DEMO_USER.firstName} ${DEMO_USER.lastName}`, email: DEMO_USER.email };
  return shell(
    title,
    `
    <h1>${title}</h1>
    <p class="lead">${lead}</p>
    ${form([own, ...others].map(accountButton).join(''))}
    <details${error ? ' open' : ''}>
      <summary>Use another account</summary>
      ${form(`
        ${withName ? '<label>Name <input name="name" autocomplete="name"></label>' : ''}
        <label>E-mail <input name="email" type="email" required autocomplete="email"></label>
        ${error ? `<p class="error" role="alert">${escapeHtml(error)}</p>` : ''}
        <button class="primary">${confirm}</button>`)}
    </details>
    ${form('<button class="quiet" name="choice" value="cancel">Cancel</button>')}
    <footer>${footer}</footer>`,
  );
}

function accountButton({ name, email }: { name: string; email: string }): string {
  return `
    <button class="account" name="email" value="${escapeHtml(email)}" autofocus>
      <span class="face" aria-hidden="true">${escapeHtml(name.charAt(0))}</span>
      <span><b>${escapeHtml(name)}</b><small>${escapeHtml(email)}</small></span>
    </button>`;
}
