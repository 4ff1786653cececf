import { fields, type Incoming, type Reply } from './http';

/** What can go wrong on request. Each is answered as the family of the route would. */
const KINDS = [
  'unauthorized', // 401, as for a token that is refused
  'refuse-refresh', // the refresh token is no longer valid; other requests are left alone
  'failure', // 200 with {success: false, error}
  'server-error', // 500 with {success: false, error}
  'turned-away', // `status` with {detail}, as whatever stands before a backend says it
  'not-json', // 200 with a page instead of JSON
  'no-answer', // the request is taken and never answered
  'slow', // the right answer, after `delayMs`
] as const;

type FaultKind = (typeof KINDS)[number];

export interface Fault {
  kind: FaultKind;
  /** Which requests: a path in which "*" stands for anything. All when missing. */
  path?: string;
  /** How often it strikes; until cleared when missing. */
  count?: number;
  /** How long it takes to answer. */
  delayMs?: number;
  /** 429 when missing. */
  status?: number;
  error?: string;
}

export class Faults {
  private active: Fault[] = [];

  /** How long the access tokens issued from now on live. */
  constructor(public tokenLifetimeSeconds: number) {}

  add(fault: Fault) {
    if (!KINDS.includes(fault.kind)) {
      throw new Error(`No such fault: ${fault.kind}. There are ${KINDS.join(', ')}.`);
    }
    this.active.push({ ...fault });
  }

  clear() {
    this.active = [];
  }

  /** The fault that strikes this request, if any; it counts as used. */
  strike(incoming: Incoming): Fault | undefined {
    const fault = this.active.find((candidate) => concerns(candidate, incoming));
    if (fault?.count !== undefined && --fault.count <= 0) {
      this.active = this.active.filter((other) => other !== fault);
    }
    return fault;
  }

  /** POST /_faults {kind, path?, count?, …} or {tokenLifetimeSeconds}; DELETE /_faults clears. */
  answer({ method, body, request }: Incoming): Reply {
    // A web page can't send this type without asking first, so no page can break anything here.
    if (method === 'POST' && !request.headers['content-type']?.includes('json')) {
      return { status: 415, body: { success: false, error: 'Send JSON' } };
    }
    if (method === 'DELETE') this.clear();
    else if (method !== 'POST')
      return { status: 405, body: { success: false, error: 'POST or DELETE' } };
    else {
      const asked = fields(body);
      const lifetime = asked.tokenLifetimeSeconds;
      if (typeof lifetime === 'number') this.tokenLifetimeSeconds = lifetime;
      try {
        if (asked.kind || typeof lifetime !== 'number') this.add(asked as unknown as Fault);
      } catch (error) {
        return { status: 400, body: { success: false, error: (error as Error).message } };
      }
    }
    return { status: 200, body: { success: true, data: { active: this.active } } };
  }
}

function concerns({ kind, path = '*' }: Fault, incoming: Incoming): boolean {
  if (kind === 'refuse-refresh' && incoming.query.get('grant_type') !== 'refresh_token')
    return false;
  const pattern = path.split('*').map((part) => part.replace(/[.+?^${}()|[\]\\]/g, '\\$&'));
  return new RegExp(`^${pattern.join('.*')}$`).test(incoming.path);
}
