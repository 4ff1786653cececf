import { setTimeout as wait } from 'node:timers/promises';

/**
 * The WhatsApp channel. This agent has none, and says so. For tests it shows a made-up code, and a
 * while later the phone counts as linked.
 */
export class WhatsApp {
  private linkedAt: number | undefined;

  constructor(
    private readonly linksAfterMs: number | undefined,
    private readonly print: (text: string) => void,
  ) {}

  status() {
    const linked = this.linkedAt !== undefined && Date.now() >= this.linkedAt;
    const self = linked ? { e164: '+15550100', jid: '15550100@s.whatsapp.net' } : {};
    return {
      channels: {
        whatsapp: {
          linked,
          configured: linked,
          connected: linked,
          running: linked,
          self,
          lastConnectedAt: linked ? this.linkedAt : null,
          lastError: null,
        },
      },
      channelAccounts: { whatsapp: linked ? [{ self }] : [] },
    };
  }

  startLogin() {
    if (this.linksAfterMs === undefined)
      return { message: "WhatsApp can't be linked here: this is a local agent without channels." };
    this.linkedAt = Date.now() + this.linksAfterMs;
    this.print(squares((dark) => (dark ? '██' : '  '), '\n'));
    return { qrDataUrl: picture() };
  }

  async waitForLogin(timeoutMs: number) {
    if (this.linkedAt === undefined) return { connected: false };
    await wait(Math.min(timeoutMs, Math.max(0, this.linkedAt - Date.now())));
    return { connected: this.status().channels.whatsapp.connected };
  }

  logout(): void {
    this.linkedAt = undefined;
  }
}

const SIZE = 21;

/** A pattern that looks like a code and holds nothing. */
function squares(draw: (dark: boolean, x: number, y: number) => string, lineEnd: string): string {
  const rows = Array.from({ length: SIZE }, (_, y) =>
    Array.from({ length: SIZE }, (_, x) => draw((x * y + x + y * 3) % 5 < 2, x, y)).join(''),
  );
  return rows.join(lineEnd) + lineEnd;
}

function picture(): string {
  const dark = squares((dark, x, y) => (dark ? `M${x} ${y}h1v1h-1z` : ''), '');
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-2 -2 25 25" width="250" height="250" shape-rendering="crispEdges"><path fill="white" d="M-2-2h25v25h-25z"/><path d="${dark}"/></svg>`;
  return `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`;
}
