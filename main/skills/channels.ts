/*
 * Answers the page's requests about skills, from listing and editing to exchange, versions and
 * drafts. The work is done in the neighbouring modules; what is added here is the shape of the
 * reply, the log line for a failure and the news to the rest of the app. After a change that
 * succeeded the agent's skills snapshot is cleared, and after a deletion the callbacks given to
 * `onSkillDeleted` hear the id.
 */
import { mkdirSync } from 'node:fs';
import { messageOf } from '../../bridge/shared/message-of';
import { clearSkillsSnapshot } from '../agent/gateway/gateway-config';
import { getTindralStateDir } from '../agent/state-dir';
import { handle } from '../shell/channels';
import { outcomeOf } from '../shell/outcome';
import { Subscribers } from '../shell/subscribers';
import { generateSkill } from './draft';
import { exportSkills, importSkills } from './exchange';
import { createSkill, deleteSkill, updateSkill } from './skill-changes';
import { getSkill, getUserSkillsDir, listSkills, userSkillDir } from './skill-folders';
import { getSkillVersions, restoreSkillVersion } from './skill-versions';

const deleted = new Subscribers<[skillId: string]>('Skill deleted');

/** Calls back with the id of each skill that the user has deleted. */
export function onSkillDeleted(callback: (skillId: string) => void): void {
  deleted.add(callback);
}

export function registerSkillChannels(): void {
  try {
    // With `recursive` a folder that is already there is no error; the mode, owner only, applies
    // just to folders made now. A failure is logged and the channels are registered all the same.
    mkdirSync(getUserSkillsDir(), { recursive: true, mode: 0o700 });
  } catch (error) {
    console.error('[SkillsIpc] Could not create user skills dir:', error);
  }

  handle('skills:list', listSkills);
  handle('skills:create', (payload) =>
    answer('create', () => ({ data: change(() => createSkill(payload)) })),
  );
  handle('skills:update', (payload) => answer('update', () => change(() => updateSkill(payload))));
  handle('skills:delete', (id) =>
    answer('delete', () => {
      // If the deletion throws, neither the snapshot is cleared nor anyone told. Subscribers hear
      // of it once the folder is gone.
      change(() => deleteSkill(id));
      deleted.tell(id);
    }),
  );
  handle('skills:run', (id) =>
    answer('run', () => {
      // Nothing is carried out here: the page gets the prompt back.
      const skill = getSkill(id);
      if (!skill) throw new Error('Skill not found');
      return { prompt: skill.prompt };
    }),
  );
  handle('skills:export', (ids) => answer('export', () => exportSkills(ids)));
  handle('skills:import', ({ content }) => {
    const result = importSkills(content);
    // `importSkills` reports failures in its result, and one stored skill is enough for success.
    // So a partly failed import refreshes the agent too, and one that stored nothing doesn't.
    if (result.success) refreshAgent();
    return result;
  });
  handle('skills:versions', (id) => {
    try {
      const folder = userSkillDir(id, 'Only user skills have versions');
      return { success: true, versions: getSkillVersions(folder) };
    } catch (error) {
      return { success: false, versions: [], error: messageOf(error) };
    }
  });
  handle('skills:restore', ({ skillId, version }) =>
    answer('restore', () => {
      const folder = userSkillDir(skillId, 'Only user skills support version restore');
      const newVersion = change(() => restoreSkillVersion(folder, version));
      return { restoredVersion: version, newVersion };
    }),
  );
  handle('skills:generate', (goal) => answer('generate', () => generateSkill(goal)));
}

/** Every change of the user's skills reaches the agent with its next turn. */
function change<T>(action: () => T): T {
  // The action has to be synchronous. With a promise the snapshot would be cleared before the
  // change was made, and could be rebuilt from the old files. An action that throws leaves the
  // snapshot alone.
  const result = action();
  refreshAgent();
  return result;
}

function refreshAgent(): void {
  clearSkillsSnapshot(getTindralStateDir());
}

function answer<Fields>(action: string, work: () => Fields | Promise<Fields>) {
  return outcomeOf(work, (reason) => console.error(`[SkillsIpc] ${action} failed:`, reason));
}
