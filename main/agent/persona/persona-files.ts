import { createHash } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { AuthUser } from '../../../bridge/sign-in';
import type { CompleteProfile, OnboardingPrefs } from '../../../bridge/user';
import { writeFileWhole, writeJsonFile } from '../../shell/write-file';
import { answersOfProfile } from '../../sign-in/onboarding-answers';
import { buildAutonomyDirective } from './autonomy';
import bootstrapTemplate from './bootstrap.md?raw';
import { buildGoalsSection } from './goals';
import heartbeat from './heartbeat.md?raw';
import identity from './identity.md?raw';
import { putBlock } from './marked-block';
import { buildOnboardingSection } from './onboarding';
import { buildOutreachSection } from './outreach';
import soulTemplate from './soul.md?raw';
import { generateUserMd, nameIn, withAnswers } from './user';

/** Says from what the files were made, and whose they are. */
export const BOOTSTRAP_META_FILE = '.bootstrap-meta.json';
/** A new number makes every installation write its files again: raise it with any change of a text. */
const TEMPLATE_VERSION = 2026042106;

/**
 * Writes the files that tell the agent who it is and whom it serves, when their inputs or texts have
 * changed. Returns whether they were written.
 */
export function initializeBootstrap(
  workspaceDir: string,
  user: AuthUser,
  data: CompleteProfile,
  force = false,
): boolean {
  const dataHash = computeDataHash(user, data);
  const meta = readBootstrapMeta(workspaceDir);
  if (!force && meta.dataHash === dataHash && meta.userId === user.id) {
    console.log('[Bootstrap] Files are up to date, skipping regeneration');
    return false;
  }
  const { profile, icp_profiles: icpProfiles } = data;
  // What was chosen on this machine holds, also when the backend has missed it.
  const prefs = loadOnboardingPrefs(workspaceDir, user.id);
  const name =
    prefs?.name?.trim() ||
    profile?.display_name?.trim() ||
    [user.firstName, user.lastName].filter(Boolean).join(' ');
  const write = (name: string, text: string) => writeFileWhole(join(workspaceDir, name), text);
  const userMd = generateUserMd(name, profile, icpProfiles ?? []);
  write('USER.md', withGoals(userMd, answersOfProfile(profile ?? null)));
  const limits = profile?.onboarding_data?.outreach_settings;
  if (limits) applyOutreachSettings(workspaceDir, limits);
  write('IDENTITY.md', identity);
  const autonomy = buildAutonomyDirective(profile?.onboarding_data?.preferences?.autonomy_level);
  write('SOUL.md', fill(soulTemplate, { firstName: firstOf(name) || 'the user', autonomy }));
  if (prefs) applyOnboardingPrefs(workspaceDir, prefs);
  write('BOOTSTRAP.md', fill(bootstrapTemplate, { firstName: firstOf(name) || 'there' }));
  write('HEARTBEAT.md', heartbeat);
  // Last, so that a failure above is made good the next time.
  const generatedAt = new Date().toISOString();
  writeJsonFile(join(workspaceDir, BOOTSTRAP_META_FILE), {
    generatedAt,
    dataHash,
    userId: user.id,
  });
  console.log('[Bootstrap] Generated bootstrap files in', workspaceDir);
  return true;
}

/** Puts the user's preferences of today into the agent's notes, in place of earlier ones. */
export function applyOnboardingPrefs(workspaceDir: string, prefs: OnboardingPrefs): void {
  const soul = join(workspaceDir, 'SOUL.md');
  const user = join(workspaceDir, 'USER.md');
  if (!existsSync(soul)) {
    console.log(
      '[Bootstrap] SOUL.md not found; skipping onboarding prefs write (will be created by full bootstrap)',
    );
    return;
  }
  const userMd = existsSync(user) ? withAnswers(readFileSync(user, 'utf8'), prefs) : undefined;
  const name = prefs.name?.trim() || (userMd && nameIn(userMd));
  const { text, appended } = putBlock(
    callBy(name, soulTemplate, readFileSync(soul, 'utf8')),
    'onboarding',
    buildOnboardingSection({ ...prefs, name }),
  );
  writeFileWhole(soul, text);
  const done = appended ? 'appended (no prior markers)' : 'updated';
  console.log('[Bootstrap] SOUL.md onboarding section', done);

  if (userMd) writeFileWhole(user, withGoals(userMd, prefs));
  const bootstrap = join(workspaceDir, 'BOOTSTRAP.md');
  if (existsSync(bootstrap)) {
    writeFileWhole(bootstrap, callBy(name, bootstrapTemplate, readFileSync(bootstrap, 'utf8')));
  }
}

/** USER.md with the goals of today, if the answers tell any. */
function withGoals(userMd: string, answers: OnboardingPrefs): string {
  const goals = buildGoalsSection(answers);
  return goals ? putBlock(userMd, 'goals', goals).text : userMd;
}

/** A note with today's name in the lines that its template has a name in. */
function callBy(name: string | undefined, template: string, note: string): string {
  if (!name) return note;
  const lines = template
    .split('\n')
    .map((line) => line.split('{{firstName}}'))
    .filter((parts) => parts.length > 1);
  const withName = (row: string) => {
    const line = lines.find((parts) => row.startsWith(parts[0]!) && row.endsWith(parts.at(-1)!));
    return line ? line.join(firstOf(name)) : row;
  };
  return note.split('\n').map(withName).join('\n');
}

const firstOf = (name: string): string => name.split(/\s/, 1)[0] ?? '';

/** Tells the agent how much may go out for the user, and when. */
export function applyOutreachSettings(
  workspaceDir: string,
  settings: Record<string, unknown>,
): void {
  const path = join(workspaceDir, 'USER.md');
  if (!existsSync(path)) return;
  const note = readFileSync(path, 'utf8');
  writeFileWhole(path, putBlock(note, 'outreach', buildOutreachSection(settings)).text);
}

/** The answers kept on this machine, unless they are another user's. */
export function loadOnboardingPrefs(workspaceDir: string, userId?: string): OnboardingPrefs | null {
  const path = join(workspaceDir, 'onboarding-prefs.json');
  if (!existsSync(path)) return null;
  try {
    const prefs: OnboardingPrefs = JSON.parse(readFileSync(path, 'utf8'));
    const isForeign = userId && prefs.userId && prefs.userId !== userId;
    return isForeign ? null : prefs;
  } catch {
    console.warn('[Bootstrap] Failed to parse onboarding-prefs.json');
    return null;
  }
}

/** Tells the agent whether it can use WhatsApp. */
export function writeConnectionsFile(
  workspaceDir: string,
  linked: boolean,
  connected: boolean,
): void {
  const text = `# Integration Connections\n\n## WhatsApp\n- Linked: ${linked}\n- Connected: ${connected}\n`;
  writeFileWhole(join(workspaceDir, 'CONNECTIONS.md'), text);
  console.log(`[Bootstrap] CONNECTIONS.md written (linked=${linked}, connected=${connected})`);
}

function computeDataHash(
  { firstName, lastName, email }: AuthUser,
  { profile, icp_profiles: icpProfiles }: CompleteProfile,
): string {
  const user = { firstName, lastName, email };
  const inputs = JSON.stringify({ templateVersion: TEMPLATE_VERSION, user, profile, icpProfiles });
  return createHash('md5').update(inputs).digest('hex');
}

export function readBootstrapMeta(workspaceDir: string): { dataHash?: string; userId?: string } {
  try {
    return JSON.parse(readFileSync(join(workspaceDir, BOOTSTRAP_META_FILE), 'utf8')) ?? {};
  } catch {
    return {};
  }
}

function fill(template: string, values: Record<string, string>): string {
  return template.replace(/\{\{(\w+)\}\}/g, (_, name) => values[name] ?? '');
}
