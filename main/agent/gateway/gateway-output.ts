const READY = /\b(listening|ready|WebSocket)\b/;
const PORT_TAKEN = /EADDRINUSE|already in use/;

/** Looks for a sign in a stream of chunks, wherever its lines are cut. */
function watchFor(sign: RegExp): (chunk: string) => boolean {
  let unfinishedLine = '';
  return (chunk) => {
    const text = unfinishedLine + chunk;
    unfinishedLine = text.slice(text.lastIndexOf('\n') + 1);
    return sign.test(text);
  };
}

export const watchForReady = () => watchFor(READY);
export const watchForPortTaken = () => watchFor(PORT_TAKEN);

const QR_BLOCKS = /[█▀▄▌▐░▒▓■□▪▫]/;
const OUTSIDE_NAMES = /moltbot|clawdbot|claude|opus|sonnet/gi;

/** The part of the gateway's output that the user sees: a pairing QR code, and nothing else. */
export function qrCodeOutput(chunk: string): string | undefined {
  return QR_BLOCKS.test(chunk) ? chunk.replace(OUTSIDE_NAMES, 'Tindral') : undefined;
}
