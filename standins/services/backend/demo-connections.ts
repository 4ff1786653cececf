import { randomUUID } from 'node:crypto';
import type { NetworkConnection } from '../../../bridge/accounts';
import { inDays } from '../days';
import { makeLead } from './made-up-leads';

const COUNT = 60;

/** Made-up people whom the demo user knows. Every third lead that a search finds is among them. */
export function demoConnections(): NetworkConnection[] {
  return Array.from({ length: COUNT }, (_, index) => {
    const lead = makeLead('people', index * 3);
    const connected = inDays(-20 - index * 17);
    return {
      id: randomUUID(),
      full_name: String(lead.Name),
      title: String(lead.Title),
      company: String(lead.Company),
      // Most people keep their address to themselves.
      email: index % 4 ? '' : `${String(lead.Name).toLowerCase().replace(' ', '.')}@mail.example`,
      linkedin_url: String(lead.LinkedIn),
      connected_on: connected.toISOString().slice(0, 10),
    };
  });
}
