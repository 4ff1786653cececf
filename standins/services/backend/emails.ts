/*
 * Confirms the welcome e-mail after writing a log line; nothing is sent here.
 */
import type { BackendRoute } from './route';

export const emailRoutes: BackendRoute[] = [
  {
    method: 'POST',
    pattern: '/emails/send_welcome_email',
    handler: ({ log }) => {
      log('E-mail to the new user: Welcome to Tindral');
      return { sent: true };
    },
  },
];
