/*
 * Plays the linking of a phone by QR code: showing a code sets the moment at which it links by
 * itself, and waiting sleeps until then or until the caller's limit. A link is kept as a time in a
 * JSON file, which is all that a later instance learns. The code on show lives in memory, so it
 * must be started and awaited on the same instance.
 */
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { encodeQR } from 'qr';
import { z } from 'zod';
import type { Faults } from './faults';
import { readJson, writeJson } from './json-file';

/** What a phone reads that scans the code all the same. */
const CODE =
  'This is a practice agent on your own computer. It links no phone and sends no messages.';
const PRACTICE_PHONE = { e164: '+1 555 0100 (practice)', jid: 'practice@s.whatsapp.net' };
const LINKS_AFTER_MS = 5_000;

const linkFile = z.object({ linkedAt: z.number() });

/**
 * The WhatsApp channel, for practice: a while after the code is shown a made-up phone counts as
 * linked, and stays so until it is logged out.
 */
export class WhatsApp {
  private readonly path: string;
  private linkedAt: number | undefined;
  /** When the code on show links by itself; a new code takes its place. */
  private login: { linksAt: number } | undefined;
  private mayBeCutShort: boolean;

  constructor(
    stateDir: string,
    private readonly faults: Faults,
    private readonly print: (text: string) => void,
  ) {
    this.path = join(stateDir, 'credentials', 'whatsapp.json');
    // Content that doesn't fit the schema counts as no link, which is also how the file reads
    // after `logout` has kept `undefined`.
    this.linkedAt = linkFile.safeParse(readJson(this.path)).data?.linkedAt;
    this.mayBeCutShort = faults.whatsappCutsShort ?? false;
  }

  status() {
    const linked = this.linkedAt !== undefined;
    // An error leaves the phone linked but not connected.
    const lastError = this.faults.whatsappError ?? null;
    const self = linked ? PRACTICE_PHONE : {};
    return {
      channels: {
        whatsapp: {
          linked,
          configured: linked,
          connected: linked && !lastError,
          running: linked,
          self,
          lastConnectedAt: this.linkedAt ?? null,
          lastError,
        },
      },
      channelAccounts: { whatsapp: linked ? [{ self }] : [] },
    };
  }

  startLogin(verbose: boolean) {
    this.login = { linksAt: Date.now() + (this.faults.whatsappLinksAfterMs ?? LINKS_AFTER_MS) };
    const code = encodeQR(CODE, 'raw');
    if (verbose) this.print(inBlocks(code));
    return { qrDataUrl: picture(code) };
  }

  async waitForLogin(timeoutMs: number) {
    const { login } = this;
    if (!login) return { connected: false, message: 'There is no code to wait for.' };
    // With 5000 ms to go and a limit of 1000, the wait sleeps 1000 ms and reports no link; the
    // code stays, so a later call can still finish it.
    const linksIn = this.faults.whatsappNeverLinks ? Infinity : login.linksAt - Date.now();
    await wait(Math.max(0, Math.min(timeoutMs, linksIn)));
    // Compares the object itself: a new code or a logout during the sleep has replaced it, and
    // this wait must not link in its place.
    if (login !== this.login || linksIn > timeoutMs) return { connected: false };
    if (this.mayBeCutShort) {
      // Cleared before returning, so only one wait is cut; the code stays on show and the next
      // wait can link with it.
      this.mayBeCutShort = false;
      return { connected: false, message: 'Stream errored (restart required)' };
    }
    this.login = undefined;
    this.keep(Date.now());
    return { connected: true };
  }

  logout(): void {
    this.login = undefined;
    this.keep(undefined);
  }

  private keep(linkedAt: number | undefined): void {
    this.linkedAt = linkedAt;
    writeJson(this.path, { linkedAt });
  }
}

function inBlocks(code: boolean[][]): string {
  // Two characters per module, as a terminal's character is about twice as tall as it is wide.
  return code.map((row) => `${row.map((dark) => (dark ? '██' : '  ')).join('')}\n`).join('');
}

function picture(code: boolean[][]): string {
  const squares = code.flatMap((row, y) =>
    row.map((dark, x) => (dark ? `M${x} ${y}h1v1h-1z` : '')),
  );
  const size = code.length;
  // One unit of the view box is one module, drawn six pixels wide: 30 modules give 180 pixels.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size} ${size}" width="${size * 6}" height="${size * 6}" shape-rendering="crispEdges"><path fill="white" d="M0 0h${size}v${size}H0z"/><path d="${squares.join('')}"/></svg>`;
  return `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`;
}
