/*
 * Reads the backend's answers about connected accounts and reduces each to a yes or no: one usable
 * account is enough, and a missing or empty list means no.
 */
import { z } from 'zod';

/**
 * Null and missing fields pass, but a field of the wrong type makes parse throw instead of
 * answering false.
 */
const connections = <Shape extends z.ZodRawShape>(shape: Shape) =>
  z.object({ connections: z.array(z.object(shape)).nullish() });

const gmail = connections({
  token_status: z.string().nullish(),
  needs_refresh: z.boolean().nullish(),
  is_connected: z.boolean().nullish(),
});
const linkedIn = connections({
  token_status: z.string().nullish(),
  is_active: z.boolean().nullish(),
});

/** Whether mails can leave from one of the user's Gmail accounts. */
export const hasGmail = (answer: unknown): boolean =>
  gmail
    .parse(answer)
    .connections?.some(
      ({ token_status, needs_refresh, is_connected }) =>
        token_status !== 'expired' &&
        !needs_refresh &&
        (is_connected || ['valid', 'active'].includes(token_status ?? '')),
    ) ?? false;

export const hasLinkedIn = (answer: unknown): boolean =>
  linkedIn
    .parse(answer)
    .connections?.some(({ token_status, is_active }) => is_active && token_status !== 'expired') ??
  false;
