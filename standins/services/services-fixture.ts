import { afterEach, beforeEach } from 'vitest';
import { signInToken } from '../gateway/gateway-fixture';
import { type Services, type ServicesOptions, startServices } from './index';

/** Fresh services for each test of a file, whose backend answers the demo user. */
export function freshServices(options: ServicesOptions) {
  let services: Services;
  let token: string;
  beforeEach(async () => {
    services = await startServices(options);
    token = await signInToken(services);
  });
  afterEach(() => services.close());

  return {
    now: () => services,
    // biome-ignore lint/suspicious/noExplicitAny: each answer has its own shape
    async call(method: string, path: string, body?: object): Promise<any> {
      const reply = await fetch(services.apiUrl + path, {
        method,
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
        body: body && JSON.stringify(body),
      });
      const answer = await reply.json();
      if (!answer.success) throw new Error(answer.error);
      return answer.data;
    },
  };
}
