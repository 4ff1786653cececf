/*
 * Takes two kinds of report from the application, a conversation and a single action. Each handler
 * checks the one field it can't do without, passes a line to trace and confirms, so a report
 * without that field leaves no trace.
 */
import { fields, text } from '../http';
import { type BackendRoute, Refusal } from './route';

/** What the application reports about itself. Checked and told to whoever follows the requests, but not kept. */
export const chatRoutes: BackendRoute[] = [
  {
    method: 'POST',
    pattern: '/chat/report-conversation',
    handler: ({ body, trace }) => {
      const report = fields(body);
      if (!text(report.session_key)) throw new Refusal(422, 'session_key is required');
      trace(`Conversation reported: ${text(report.session_key)} ${text(report.source)}`.trimEnd());
      return { recorded: true };
    },
  },
  {
    method: 'POST',
    pattern: '/analytics/log-action',
    handler: ({ body, trace }) => {
      const { action_type: action, item_type: type, item_id: item } = fields(body);
      if (!text(action)) throw new Refusal(422, 'action_type is required');
      // The order is fixed as action, type, item; trimEnd removes the blanks left when the last
      // ones are empty.
      trace(`Action recorded: ${[action, type, item].map(text).join(' ').trimEnd()}`);
      return { recorded: true };
    },
  },
];
