import { z } from 'zod';
import type { WhatsAppStatus } from '../../bridge/connections';
import { parseJson } from '../../bridge/shared/json';

const person = z.object({ e164: z.string().nullish(), jid: z.string().nullish() }).nullish();

/** What the agent says of its WhatsApp channel. Any of it may be absent. */
const answer = z.object({
  channels: z
    .object({
      whatsapp: z
        .object({
          linked: z.boolean().nullish(),
          configured: z.boolean().nullish(),
          connected: z.boolean().nullish(),
          running: z.boolean().nullish(),
          self: person,
          lastConnectedAt: z.unknown().optional(),
          lastError: z.unknown().optional(),
        })
        .nullish(),
    })
    .nullish(),
  channelAccounts: z.object({ whatsapp: z.array(z.object({ self: person })).nullish() }).nullish(),
});

export function parseWhatsAppStatus(payload: unknown): WhatsAppStatus {
  const { channels, channelAccounts } = answer.parse(payload ?? {});
  const channel = channels?.whatsapp;
  const self = channel?.self ?? channelAccounts?.whatsapp?.[0]?.self;
  return {
    known: true,
    linked: channel?.linked ?? channel?.configured ?? false,
    connected: channel?.connected ?? false,
    running: channel?.running ?? false,
    phoneNumber: self?.e164 || self?.jid || null,
    lastConnectedAt: channel?.lastConnectedAt ?? null,
    lastError: humanizeError(channel?.lastError),
  };
}

const outputOf = z.object({
  output: z.object({
    statusCode: z.number().optional(),
    payload: z.object({ message: z.string().optional() }).optional(),
  }),
});
const failure = z.union([z.object({ error: outputOf }).transform(({ error }) => error), outputOf]);

const LONGEST_READABLE = 100;

/** WhatsApp's own error, an object or its JSON text, as something a user can act on. */
export function humanizeError(raw: unknown): string | null {
  if (!raw) return null;
  const text = typeof raw === 'string' ? raw : JSON.stringify(raw);
  const { statusCode, payload } =
    failure.safeParse(typeof raw === 'string' ? parseJson(raw) : raw).data?.output ?? {};
  const message = payload?.message;
  if (statusCode === 401 || message === 'Connection Failure') {
    return 'WhatsApp session expired. Please reconnect.';
  }
  if (statusCode === 408) return 'WhatsApp connection timed out. Please try again.';
  if (statusCode === 515) return 'WhatsApp is reconnecting...';
  if (message) return message;
  return text.length > LONGEST_READABLE ? 'Connection error. Please try reconnecting.' : text;
}
