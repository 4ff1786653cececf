import { z } from 'zod';
import type { NetworkConnection } from '../../../bridge/accounts';
import { text } from '../tolerant';

/** Reads a LinkedIn connection as the backend tells it; what is missing is empty. */
export const networkConnection: z.ZodType<NetworkConnection, unknown> = z.object({
  id: z.coerce.string(),
  full_name: text,
  title: text,
  company: text,
  email: text,
  linkedin_url: text,
  connected_on: text,
});
