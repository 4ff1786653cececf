/** Leads that exist nowhere: names put together from lists, addresses under the reserved .example. */

export type LeadType = 'companies' | 'people' | 'custom';

export interface Lead {
  [column: string]: string | number;
}

/**
 * The 8 first words and 9 second words share no factor, so one index walking through both gives 72
 * different names before a pair returns. A list length that breaks this makes companies repeat
 * sooner.
 */
const FIRST_WORDS = ['Alder', 'Bluefin', 'Copper', 'Drift', 'Ember', 'Fjord', 'Granite', 'Harbor'];
const SECOND_WORDS = ['works', 'path', 'grid', 'mark', 'loop', 'field', 'point', 'craft', 'scale'];
const FIRST_NAMES = [
  'Amara',
  'Ben',
  'Clara',
  'Diego',
  'Elif',
  'Felix',
  'Grace',
  'Hugo',
  'Isla',
  'Jin',
];
const LAST_NAMES = [
  'Arnesen',
  'Bishop',
  'Costa',
  'Duval',
  'Engel',
  'Farah',
  'Grant',
  'Hoang',
  'Ivers',
];
const INDUSTRIES = ['B2B SaaS', 'Logistics', 'Fintech', 'Cybersecurity', 'Health care'];
const CITIES = ['Berlin', 'New York', 'London', 'Stockholm', 'Toronto', 'Amsterdam', 'Austin'];
const TITLES = ['VP Sales', 'Head of RevOps', 'Chief Revenue Officer', 'Director of Growth'];

/** The same number always gives the same lead. They fit the places and trades that a search names. */
export function makeLead(type: LeadType, index: number, search = ''): Lead {
  // Narrows a list to the words that the search mentions, in any case: "fintech in Berlin or
  // London" leaves Berlin and London, which the indexes then take in turn. A search that mentions
  // none keeps the whole list.
  const named = (list: string[]) => {
    const wanted = list.filter((word) => search.toLowerCase().includes(word.toLowerCase()));
    return wanted.length > 0 ? wanted : list;
  };
  const location = pick(named(CITIES), index);
  const company = companyName(index);
  // The space before a round number goes too, so "Alderworks 2" becomes alderworks2.example.
  const domain = `${company.toLowerCase().replace(/\W+/g, '')}.example`;
  // Type 'custom' gets the columns of a company as well.
  if (type !== 'people') {
    return {
      Name: company,
      Website: `https://${domain}`,
      Industry: pick(named(INDUSTRIES), index),
      Employees: 40 + ((index * 37) % 460),
      Location: location,
    };
  }
  const first = pick(FIRST_NAMES, index);
  // Ten first and nine last names make 90 pairs. After that the last names move on by one, so
  // index 90 is Amara Bishop and not Amara Arnesen again.
  const last = pick(LAST_NAMES, index + Math.floor(index / 90));
  return {
    Name: `${first} ${last}`,
    Title: roleIn(search) ?? pick(TITLES, index),
    Company: company,
    Website: `https://${domain}`,
    Email: `${first}.${last}@${domain}`.toLowerCase(),
    Location: location,
    LinkedIn: `https://www.linkedin.com/in/${first}-${last}-${index + 1}-example`.toLowerCase(),
  };
}

/** "Find 5 VPs of Sales at …" looks for a "VP of Sales". */
function roleIn(search: string): string | undefined {
  const [role = ''] = readCriteria(search);
  const wish = role.replace(/^((find|get|show)\s+(me\s+)?)?(\d+\s+)?/i, '');
  // The plural s stays outside both groups, which turns "CFOs" into "CFO". Without a known role at
  // the start the result is undefined, and makeLead picks from TITLES.
  const found = /^(vp|head|director|c[a-z]o|founder|manager|engineer)s?\b(.*)/i.exec(wish);
  return found ? `${found[1]}${found[2]}` : undefined;
}

/** What enrichment finds for a column of a lead. */
export function enrichLead(lead: Record<string, unknown>, column: string, index: number): string {
  // Some can't be found anywhere.
  if (index % 9 === 8) return 'Unknown';
  // A lead without a filled name column goes by its first column.
  const name = cellNamed(lead, /^(full |company )?name$/i) || String(Object.values(lead)[0] ?? '');
  // NFKD parts a letter from its accent and the filter then drops the accent: "José Díaz" gives
  // "jose-diaz". A name wholly in Cyrillic leaves nothing, hence the check below.
  const handle = name
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^a-z0-9 ]/g, '')
    .trim()
    .replace(/\s+/g, '-');
  if (!handle) return 'Unknown';
  // Company leads from makeLead keep their name under Name and have none of these columns.
  const isPerson = cellNamed(lead, /^(company|first name|title)$/i) !== '';
  const site =
    cellNamed(lead, /website|^url$|domain/i) || `https://${handle.replaceAll('-', '')}.example`;
  const domain = site.replace(/^https?:\/\/(www\.)?/, '').replace(/\/.*/, '');

  // The first test that fits the column wins, so their order counts: "LinkedIn URL" has to meet
  // the LinkedIn test before the one for url.
  if (/e-?mail/i.test(column))
    return `${isPerson ? handle.replaceAll('-', '.') : 'hello'}@${domain}`;
  // Stays within 555-0100 to 555-0199, numbers set aside for fiction: index 107 gives 0107.
  if (/phone|mobile/i.test(column)) return `+1 555 01${String(index % 100).padStart(2, '0')}`;
  if (/linkedin/i.test(column))
    return `https://www.linkedin.com/${isPerson ? 'in' : 'company'}/${handle}-example`;
  if (/website|url/i.test(column)) return `https://${domain}`;
  if (/fund/i.test(column)) return pick(['Seed', 'Series A', 'Series B', 'Bootstrapped'], index);
  if (/tech|stack|crm/i.test(column)) return pick(['Salesforce', 'HubSpot', 'Pipedrive'], index);
  // The same sum as Employees in makeLead, from 40 to 499: index 3 gives 151 in both.
  if (/employee|size/i.test(column)) return String(40 + ((index * 37) % 460));
  if (/location|city|\bhq\b/i.test(column)) return pick(CITIES, index);
  if (/industry|sector/i.test(column)) return pick(INDUSTRIES, index);
  return 'Unknown';
}

/** The wishes in a described search, one criterion for each. */
export function readCriteria(search: string): string[] {
  // The lookahead leaves the linking word with its part: "CTOs in Berlin, using HubSpot" gives
  // "CTOs", "In Berlin" and "Using HubSpot". A comma right before such a word also yields an empty
  // part, which the filter drops.
  return search
    .split(/[,;]|\s+(?=(?:at|in|with|who|that|founded|doing|using)\s)/i)
    .map((part) => part.trim())
    .filter(Boolean)
    .map((part) => part.charAt(0).toUpperCase() + part.slice(1));
}

/** What a lead holds in the first column of such a name. */
export function cellNamed(lead: Record<string, unknown>, column: RegExp): string {
  // The first matching column counts, even if its cell is empty. A missing column and a null cell
  // both give empty text.
  const name = Object.keys(lead).find((key) => column.test(key));
  return name ? String(lead[name] ?? '') : '';
}

function companyName(index: number): string {
  // Index 72 starts the second round with "Alderworks 2".
  const round = Math.floor(index / (FIRST_WORDS.length * SECOND_WORDS.length));
  const name = pick(FIRST_WORDS, index) + pick(SECOND_WORDS, index);
  return round ? `${name} ${round + 1}` : name;
}

/**
 * Wraps round at the end of the list. The assertion holds for a list with entries and a whole
 * index from 0 up.
 */
const pick = <T>(list: T[], index: number) => list[index % list.length]!;
