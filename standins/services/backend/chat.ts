import { fields, text } from '../http';
import { type BackendRoute, Refusal } from './route';

/** What the application reports about itself. Checked and noted in the log, but not kept. */
export const chatRoutes: BackendRoute[] = [
  {
    method: 'POST',
    pattern: '/chat/report-conversation',
    handler: ({ body, log }) => {
      const report = fields(body);
      if (!text(report.session_key)) throw new Refusal(422, 'session_key is required');
      log(`Conversation reported: ${text(report.session_key)} ${text(report.source)}`.trimEnd());
      return { recorded: true };
    },
  },
  {
    method: 'POST',
    pattern: '/analytics/log-action',
    handler: ({ body, log }) => {
      const { action_type: action, item_type: type, item_id: item } = fields(body);
      if (!text(action)) throw new Refusal(422, 'action_type is required');
      log(`Action recorded: ${[action, type, item].map(text).join(' ').trimEnd()}`);
      return { recorded: true };
    },
  },
];
