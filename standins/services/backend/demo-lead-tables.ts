import { type LeadType, readCriteria } from './made-up-leads';

/** [name, what was asked for, type, rows, hours since it was last changed] */
const SEARCHES: readonly [string, string, LeadType, number, number][] = [
  [
    'RevOps leaders in Europe',
    'Heads of RevOps at Series A–C SaaS companies in Europe',
    'people',
    25,
    2,
  ],
  ['Logistics companies in Rotterdam', 'Logistics companies in Rotterdam', 'companies', 15, 5],
  ['Cybersecurity sales leaders', 'VPs of Sales at cybersecurity companies', 'people', 40, 9],
  ['Everybody at SaaStr', 'People who attended the SaaStr summit', 'people', 1200, 30],
  ['Fintech CTOs', 'CTOs at fintech scale-ups in London', 'people', 30, 52],
  ['Health care buyers in Boston', 'Directors of Operations in health care', 'people', 20, 75],
  ['SaaS companies in Berlin', 'B2B SaaS companies in Berlin', 'companies', 50, 98],
  ['Sales podcasts', 'Podcasts about selling software', 'custom', 10, 120],
  ['New York scale-ups', 'Scale-ups in New York founded after 2020', 'companies', 25, 144],
];

const CITIES = ['Stockholm', 'Amsterdam', 'London', 'Toronto'];
const TRADES = ['Logistics', 'Fintech', 'Cybersecurity', 'B2B SaaS'];

/** What a user who has searched for some months has: enough to be grouped, paged and searched. */
export function demoLeadTables() {
  const older = CITIES.flatMap((city, row) =>
    TRADES.map((trade, column): (typeof SEARCHES)[number] => {
      const name = `${trade} companies in ${city}`;
      return [name, name, 'companies', 10, 24 * (8 + row * 20 + column * 4)];
    }),
  );
  return [...SEARCHES, ...older].map(([name, description, type, count, hoursAgo]) => ({
    name,
    description,
    type,
    criteria: readCriteria(description),
    count,
    hoursAgo,
    // One list to take a campaign's recipients from.
    withEmails: name === SEARCHES[0]![0],
  }));
}
