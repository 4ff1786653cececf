import { type BackendRoute, sendJson } from './route';

/** The model API behind the backend: POST /chat/tindralbot/v1/messages. */
export const modelRoutes: BackendRoute[] = [
  {
    method: 'POST',
    pattern: '/chat/tindralbot/v1/messages',
    handler: ({ response }) =>
      sendJson(response, 503, {
        type: 'error',
        error: { type: 'api_error', message: 'No model is connected yet.' },
      }),
  },
];
