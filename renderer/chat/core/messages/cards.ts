import { z } from 'zod';
import { count, optionalList } from '../../../app/tolerant';

const words = z.string().optional().catch(undefined);

/** A result in a form of its own, beside a message's text. */
const messageCard = z.discriminatedUnion('type', [
  z.object({
    type: z.literal('step_progress'),
    data: z.object({
      title: words,
      steps: z.array(z.object({ label: z.string(), status: z.string() })),
    }),
  }),
  z.object({
    type: z.literal('file_changed'),
    data: z.object({
      filename: z.string(),
      action: z.enum(['created', 'modified', 'deleted']),
      linesAdded: count,
      linesRemoved: count,
    }),
  }),
  z.object({
    type: z.literal('code_result'),
    data: z.object({ code: z.string(), label: words, language: words }),
  }),
  z.object({
    type: z.literal('summary'),
    data: z.object({
      title: z.string(),
      items: z.array(z.object({ label: z.string(), value: z.coerce.string() })),
    }),
  }),
]);

export type MessageCard = z.infer<typeof messageCard>;

/** The cards of a stored message; what can't be drawn is left out. */
export function readCards(stored: unknown): MessageCard[] {
  return optionalList(messageCard).parse(stored);
}
