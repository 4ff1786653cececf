import { z } from 'zod';
import type { Emit } from './sessions';

/** What can be made to go wrong, for tests: JSON in the environment variable MOLTBOT_FAULTS. */
const faultsSchema = z.strictObject({
  /** Says that it is ready only after this time, or never. */
  readyAfterMs: z.number().optional(),
  neverReady: z.boolean().optional(),
  /** Fails as if the port were taken. */
  portInUse: z.boolean().optional(),
  /** Ends with code 1 this long after it said that it was ready. */
  exitAfterMs: z.number().optional(),
  /** Answers "connect" with something other than a welcome. */
  refuseHandshake: z.boolean().optional(),
  ignoreHealth: z.boolean().optional(),
  /** Drops every connection, once, after so many texts. */
  dropAfterTexts: z.number().optional(),
  /** Answers "chat.send" only once the run has begun to speak. */
  eventsFirst: z.boolean().optional(),
  resultTwice: z.boolean().optional(),
  /** With each run comes another that nobody asked for, in session "main". */
  strayRun: z.boolean().optional(),
  /** Begins the text anew after so many characters, as at a new turn. */
  restartTextAt: z.number().optional(),
  /** How long after its WhatsApp code is shown the made-up phone counts as linked. */
  whatsappLinksAfterMs: z.number().optional(),
  whatsappNeverLinks: z.boolean().optional(),
  /** The first wait for the phone ends without a link, as after WhatsApp's restart of the stream. */
  whatsappCutsShort: z.boolean().optional(),
  /** WhatsApp's last error; a linked phone is not connected then. */
  whatsappError: z.string().optional(),
  /** The time at which the clock stands at the start, for cron jobs. */
  clock: z.iso.datetime().optional(),
});

export type Faults = z.infer<typeof faultsSchema>;

export const parseFaults = (text = '{}'): Faults => faultsSchema.parse(JSON.parse(text));

/** Passes events on, changed as the faults say. */
export function faultyEmit(faults: Faults, emit: Emit, dropConnections: () => void): Emit {
  let textsUntilDrop = faults.dropAfterTexts;
  return (event, payload) => {
    const data = payload.data as Record<string, unknown> | undefined;
    const { stream } = payload;
    if (faults.strayRun && stream === 'lifecycle' && data?.phase === 'start') strayRun(emit);
    if (stream === 'assistant' && faults.restartTextAt !== undefined) {
      const text = String(data?.text);
      const rest = text.slice(faults.restartTextAt);
      emit(event, { ...payload, data: { ...data, text: rest || text } });
    } else emit(event, payload);
    const isResult = data?.phase === 'end' || payload.state === 'final';
    if (faults.resultTwice && isResult) emit(event, payload);
    if (stream === 'assistant' && textsUntilDrop !== undefined && --textsUntilDrop === 0)
      dropConnections();
  };
}

function strayRun(emit: Emit): void {
  const run = { runId: `stray-${Date.now()}`, sessionKey: 'main' };
  emit('agent', { ...run, stream: 'assistant', data: { text: 'Nobody asked for this.' } });
  emit('agent', { ...run, stream: 'lifecycle', data: { phase: 'end' } });
}
