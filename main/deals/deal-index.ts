import type { DealSession } from './deal-session';

/** What stands where nothing is known; it names no account. */
export const UNKNOWN = 'unknown';

/** The host alone, in lower case. */
export function normalizeDomain(text: string): string {
  const [host = ''] = text
    .trim()
    .toLowerCase()
    .replace(/^https?:\/\//, '')
    .replace(/^www\./, '')
    .split('/');
  return host;
}

export const normalizeEmail = (text: string) => text.trim().toLowerCase();

/** The letters and digits of any script; punctuation, spaces and case make no other company. */
function normalizeCompany(name: string): string {
  const plain = name.normalize('NFKC').trim().toLowerCase();
  return plain.replace(/[^\p{L}\p{M}\p{N}]/gu, '') || plain;
}

/** Finds deal sessions by what events call them. An empty text and "unknown" are no names. */
export class DealIndex {
  private readonly byDomain = new Map<string, string[]>();
  private readonly byEmail = new Map<string, string>();
  private readonly byDealId = new Map<string, string>();
  private readonly byCompany = new Map<string, string[]>();

  /** The later of two sessions takes over a contact and a deal id. */
  add({ id, accountDomain, companyName, dealId, contacts }: DealSession): void {
    append(this.byDomain, accountDomain, id);
    append(this.byCompany, normalizeCompany(companyName), id);
    if (dealId) this.byDealId.set(dealId, id);
    for (const { email } of contacts) this.addEmail(email, id);
  }

  addEmail(email: string, id: string): void {
    const key = normalizeEmail(email);
    if (key) this.byEmail.set(key, id);
  }

  remove({ id }: DealSession): void {
    for (const map of [this.byDomain, this.byCompany]) {
      for (const [key, ids] of map) {
        const others = ids.filter((other) => other !== id);
        if (others.length > 0) map.set(key, others);
        else map.delete(key);
      }
    }
    for (const map of [this.byEmail, this.byDealId]) {
      for (const [key, owner] of map) if (owner === id) map.delete(key);
    }
  }

  /** In the order in which they were made. */
  ofDomain = (domain: string): string[] => this.byDomain.get(normalizeDomain(domain)) ?? [];
  ofCompany = (name: string): string[] => this.byCompany.get(normalizeCompany(name)) ?? [];
  ofEmail = (email: string): string | undefined => this.byEmail.get(normalizeEmail(email));
  ofDealId = (dealId: string): string | undefined => this.byDealId.get(dealId);

  toJSON() {
    return {
      byDomain: Object.fromEntries(this.byDomain),
      byEmail: Object.fromEntries(this.byEmail),
      byDealId: Object.fromEntries(this.byDealId),
      byCompany: Object.fromEntries(this.byCompany),
      lastUpdated: new Date().toISOString(),
    };
  }
}

function append(map: Map<string, string[]>, key: string, id: string): void {
  if (!key || key === UNKNOWN) return;
  const ids = map.get(key) ?? [];
  if (!ids.includes(id)) map.set(key, [...ids, id]);
}
