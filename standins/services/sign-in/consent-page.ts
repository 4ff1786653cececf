import { accountPage } from '../account-page';
import { escapeHtml, shell } from '../page';
import type { Flow } from './google';

export function consentPage(flow: Flow, error = ''): string {
  return accountPage({
    title: 'Choose an account',
    lead: 'to continue to <strong>Tindral Assistant</strong>',
    action: '/auth/v1/consent',
    carried: flow,
    withName: true,
    confirm: 'Continue',
    error,
    footer: 'This page stands in for Google’s on your own machine. Nothing leaves it.',
  });
}

export function refusalPage(reason: string): string {
  return shell(
    'Sign-in not possible',
    `<h1>This sign-in can’t go on</h1>
     <p class="lead">${escapeHtml(reason)} Go back to Tindral Assistant and try again.</p>`,
  );
}
