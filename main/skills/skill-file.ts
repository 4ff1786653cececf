import { SKILL_CATEGORIES, type Skill, type SkillSchedule } from '../../bridge/skills';

/** What a SKILL.md holds; the id is the name of its folder. */
type SkillFile = Omit<Skill, 'id' | 'category' | 'prompt'> & {
  category: string;
  instructions: string;
};

const SCHEDULE_TYPES = ['daily', 'weekly', 'interval'] as const;

/** The skill in a text, or none when it has no front matter or no name. */
export function parseSkillMd(content: string, id: string): Skill | undefined {
  // A file from another system's editor may be cut anywhere: only the form we write counts.
  const parts = content.startsWith('---\n') ? splitFrontMatter(content) : undefined;
  const { name, ...fields } = parts?.fields ?? {};
  if (!parts || !name) return undefined;
  const schedule = readSchedule(fields);
  return {
    id,
    name,
    description: fields.description ?? '',
    category: SKILL_CATEGORIES.find((category) => category === fields.category) ?? 'Custom',
    prompt: parts.body.trim(),
    author: fields.author === 'user' ? 'user' : 'tindral',
    version: leadingNumber(fields.version) ?? 1,
    featured: fields.featured === 'true',
    ...(fields.createdAt && { createdAt: fields.createdAt }),
    ...(fields.updatedAt && { updatedAt: fields.updatedAt }),
    ...(schedule && { schedule }),
  };
}

export function buildSkillMd(skill: SkillFile): string {
  const { schedule } = skill;
  const lines: [string, unknown][] = [
    ['name', quoted(skill.name)],
    ['description', quoted(skill.description)],
    ['category', skill.category || 'Custom'],
    ['author', skill.author],
    ['version', skill.version],
    ['featured', skill.featured],
    ['createdAt', skill.createdAt || new Date().toISOString()],
    ['updatedAt', skill.updatedAt || new Date().toISOString()],
    ['schedule_type', schedule?.type],
    ['schedule_time', schedule?.time && `"${schedule.time}"`],
    ['schedule_day_of_week', schedule?.dayOfWeek],
    ['schedule_interval', schedule?.intervalMinutes],
    ['schedule_enabled', schedule?.enabledByDefault],
  ];
  const written = lines
    .filter(([key, value]) => value !== undefined && (value !== '' || key === 'description'))
    .map(([key, value]) => `${key}: ${onOneLine(String(value))}`);
  return ['---', ...written, '---', '', skill.instructions].join('\n');
}

/** The text with another number in its front matter; everything else stays as it is. */
export function withVersion(content: string, version: number): string {
  const [, head = '', rest = ''] = /^(---\n.*?)(\n---.*)$/s.exec(content) ?? [];
  if (!head) throw new Error('Failed to parse the stored version');
  const lines = head.split('\n');
  const at = lines.findIndex((line) => line.startsWith('version:'));
  lines.splice(at < 0 ? lines.length : at, 1, `version: ${version}`);
  return lines.join('\n') + rest;
}

/**
 * The `key: value` lines between the "---" lines at the top of a file, and what follows them. This is
 * no YAML: a value is the rest of its line, less one pair of quotes around it.
 */
export function splitFrontMatter(
  content: string,
): { fields: Record<string, string | undefined>; body: string } | undefined {
  const [whole, head] = /^---\r?\n(.*?)\n---/s.exec(content) ?? [];
  if (whole === undefined || head === undefined) return undefined;
  const fields = new Map<string, string>();
  for (const line of head.split('\n')) {
    const colon = line.indexOf(':');
    const key = line.slice(0, Math.max(0, colon));
    if (key && !fields.has(key)) fields.set(key, unquoted(line.slice(colon + 1).trim()));
  }
  return { fields: Object.fromEntries(fields), body: content.slice(whole.length) };
}

function readSchedule(fields: Record<string, string | undefined>): SkillSchedule | undefined {
  const type = SCHEDULE_TYPES.find((known) => known === fields.schedule_type);
  if (!type) return undefined;
  const dayOfWeek = leadingNumber(fields.schedule_day_of_week);
  const intervalMinutes = leadingNumber(fields.schedule_interval);
  return {
    type,
    ...(fields.schedule_time && { time: fields.schedule_time }),
    ...(dayOfWeek !== undefined && { dayOfWeek }),
    ...(intervalMinutes && intervalMinutes > 0 && { intervalMinutes }),
    ...(fields.schedule_enabled && { enabledByDefault: fields.schedule_enabled === 'true' }),
  };
}

function leadingNumber(text = ''): number | undefined {
  const number = Number.parseInt(text, 10);
  return Number.isNaN(number) ? undefined : number;
}

function isQuoted(text: string): boolean {
  return /^".*"$|^'.*'$|^["']$/s.test(text);
}

function unquoted(text: string): string {
  return isQuoted(text) ? text.slice(1, -1) : text;
}

/** Reading takes a pair of quotes away, so a text that has its own gets one more. */
function quoted(text: string): string {
  return isQuoted(text.trim()) ? `"${text}"` : text;
}

const onOneLine = (text: string) => text.replace(/[\r\n]/g, ' ');
