/** A person, as the user's accounts take them in; what isn't known is null. */
export interface NormalizedContact extends Record<Field, string | null> {
  entity_type: 'person';
  notes: null;
  source_url: null;
  confidence_state: 'provisional';
  source: string;
}

/** What each field may be called, with every blank and hyphen as an underscore. */
const KEYS = {
  first_name: ['first_name', 'firstname', 'given_name'],
  last_name: ['last_name', 'lastname', 'surname', 'family_name'],
  display_name: ['name', 'full_name', 'fullname'],
  email: ['email', 'e_mail', 'email_address', 'mail'],
  linkedin_url: ['linkedin', 'linkedin_url', 'linkedin_profile'],
  phone: ['phone', 'mobile', 'tel', 'telephone'],
  company: ['company', 'organization', 'organisation', 'org', 'employer'],
  title: ['title', 'job_title', 'position', 'role'],
  website: ['website', 'url', 'web', 'domain'],
} as const;

type Field = keyof typeof KEYS;

const FIELDS = Object.keys(KEYS) as Field[];
/**
 * The table turned round, so that surname leads to last_name. A Map finds nothing for keys such as
 * constructor, which a plain object would inherit.
 */
const FIELD_OF = new Map<string, Field>(
  FIELDS.flatMap((field) => KEYS[field].map((key): [string, Field] => [key, field])),
);

/**
 * Not anchored, so a full stop after an address in a sentence is left off.
 */
const EMAIL_RE = /[a-z\d._%+-]+@[a-z\d.-]+\.[a-z]{2,}/i;
/** No address is longer, and the pattern takes its time over long words. */
const MAX_EMAIL_LENGTH = 320;
/**
 * Only personal pages under /in/ match, and the match ends before a query string.
 */
const LINKEDIN_PERSON_RE = /https?:\/\/(?:www\.)?linkedin\.com\/in\/[\w-]+\/?/i;

/** Records of any shape as contacts. Those that name nobody are left out. */
export function normalizeContacts(raw: unknown, source = 'openclaw'): NormalizedContact[] {
  // A single record is treated as a list of one; the empty array makes flatMap drop what gave no
  // contact.
  return (Array.isArray(raw) ? raw : [raw]).flatMap((record) => {
    const isRecord = typeof record === 'object' && record !== null;
    return (isRecord && normalizeOne(record, source)) || [];
  });
}

function normalizeOne(record: object, source: string): NormalizedContact | undefined {
  const found: Partial<Record<Field, string>> = {};
  for (const [key, value] of Object.entries(record)) {
    const field = FIELD_OF.get(mapKey(key));
    // Null, undefined and empty values never replace an earlier one; otherwise the last key for a
    // field wins.
    if (field && value !== null && value !== undefined && value !== '')
      found[field] = toText(value);
  }
  // Only texts at the top level are searched, and only for an email or LinkedIn address that the
  // fields above didn't give.
  const words = Object.values(record).filter((value) => typeof value === 'string');
  found.email ||= findEmail(words.join(' '));
  found.linkedin_url ||= LINKEDIN_PERSON_RE.exec(words.join(' '))?.[0];

  const { email, linkedin_url, phone, display_name, first_name, last_name } = found;
  // Company, title or website alone don't tell who the person is.
  if (!(email || linkedin_url || phone || display_name || first_name || last_name))
    return undefined;
  // Split only when neither part was given, so a known first name is never overwritten. "Ada Maria
  // Byron" gives Ada and "Maria Byron"; a single word leaves both null.
  if (display_name && !first_name && !last_name) {
    const [first, ...others] = display_name.split(/\s+/);
    if (others.length > 0) Object.assign(found, { first_name: first, last_name: others.join(' ') });
  }
  // Each field is present in the result, with missing and blank ones as null.
  const fields = FIELDS.map((field) => [field, found[field] || null]);
  return {
    entity_type: 'person',
    ...(Object.fromEntries(fields) as Record<Field, string | null>),
    notes: null,
    source_url: null,
    confidence_state: 'provisional',
    source,
  };
}

/**
 * A run of blanks, hyphens and underscores becomes one underscore, so " Job - Title " is read as
 * job_title.
 */
const mapKey = (key: string) =>
  key
    .trim()
    .toLowerCase()
    .replace(/[_\s-]+/g, '_');

/**
 * Numbers become text, as a phone given as 15550123 does; objects are kept as JSON instead of
 * "[object Object]".
 */
const toText = (value: unknown) =>
  (typeof value === 'object' ? JSON.stringify(value) : String(value)).trim();

/**
 * Cuts the text at characters the pattern can't match, so no address is lost by it, and returns
 * the first match. Words without an @ or over the limit never reach the pattern.
 */
function findEmail(text: string): string | undefined {
  return text
    .split(/[^a-z\d._%+@-]+/i)
    .filter((word) => word.includes('@') && word.length <= MAX_EMAIL_LENGTH)
    .map((word) => EMAIL_RE.exec(word)?.[0])
    .find((email) => email);
}
