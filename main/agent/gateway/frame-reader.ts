import { randomUUID } from 'node:crypto';
import type { AgentEventPayload, GatewayFrame } from './gateway-frames';

const TEXT_KEY = Buffer.from('"text":"');
/** Stands for the text while the rest of a frame is read. */
const PLACE = randomUUID();

interface ReadFrame {
  frame: GatewayFrame;
  /** It is the next step of the same reply, and holds all that the frame before it did. */
  goesOn: boolean;
}

/**
 * Reads the gateway's frames. A reply comes whole with each of its steps: what the last step held of
 * it is only compared, and not read again.
 */
export class FrameReader {
  private runId = '';
  /** The text that was read last, as it was written there and as it reads. */
  private written: Buffer = Buffer.alloc(0);
  private text = '';

  /** Fails when the message is not JSON. */
  read(data: Buffer): ReadFrame {
    const key = data.indexOf(TEXT_KEY);
    if (key < 0) return readWhole(data);

    const start = key + TEXT_KEY.length;
    const isLonger = data.subarray(start, start + this.written.length).equals(this.written);
    const news = isLonger ? start + this.written.length : start;
    const end = endOfText(data, news);
    const frame = JSON.parse(data.toString('utf8', 0, start) + PLACE + data.toString('utf8', end));
    const payload = frame?.payload as AgentEventPayload | undefined;
    // Some other text, say of a tool's result.
    if (payload?.stream !== 'assistant' || payload.data?.text !== PLACE) return readWhole(data);

    const newText = JSON.parse(`"${data.toString('utf8', news, end)}"`);
    const goesOn = isLonger && payload.runId === this.runId;
    this.runId = payload.runId;
    this.written = data.subarray(start, end);
    this.text = isLonger ? this.text + newText : newText;
    payload.data.text = this.text;
    return { frame, goesOn };
  }
}

function readWhole(data: Buffer): ReadFrame {
  return { frame: JSON.parse(data.toString()), goesOn: false };
}

/** Where the quotation mark is that closes a text; one after an odd number of backslashes is part of it. */
function endOfText(data: Buffer, from: number): number {
  let end = data.indexOf('"', from);
  while (end >= 0) {
    let backslashes = 0;
    while (data[end - 1 - backslashes] === 0x5c) backslashes++;
    if (backslashes % 2 === 0) return end;
    end = data.indexOf('"', end + 1);
  }
  throw new SyntaxError('Unterminated text');
}
