import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { AuthUser } from '../../../bridge/sign-in';
import { Subscribers } from '../../shell/subscribers';
import { removeOwnKeyProfile } from '../gateway/auth-profiles';
import { stopAgent } from '../gateway/gateway-process';
import { getAgentWorkspaceDir, getTindralStateDir } from '../state-dir';
import { initializeBootstrap, readBootstrapMeta } from './persona-files';

const handedOver = new Subscribers<[]>('Agent handed over');

/** Calls back when the agent's files have become another user's. */
export function onAgentHandedOver(callback: () => void): void {
  handedOver.add(callback);
}

/** Folders of the machine among the agent's: those of the other users, and the practice services. */
const SHARED = ['users', 'local-services'];

/**
 * Each user of this machine has an agent of their own. When another one signs in, all that the last
 * one's knew and could do is put aside until they return: notes, conversations, skills, routines, the
 * linked WhatsApp, the browser with its sign-ins. The gateway is left stopped. Returns whether the agent
 * changed hands.
 */
export async function giveAgentTo(user: AuthUser): Promise<boolean> {
  const home = getTindralStateDir();
  const workspace = getAgentWorkspaceDir();
  const owner = readBootstrapMeta(workspace).userId;
  // What still lies there was on its way when an earlier handing over was cut short.
  const shelf = shelfOf(user.id);
  if (owner === user.id && !existsSync(shelf)) return false;
  // It writes these files while it runs.
  await stopAgent();
  if (owner && owner !== user.id) {
    removeOwnKeyProfile(home);
    moveAgent(home, shelfOf(owner));
  }
  moveAgent(shelf, home);
  rmSync(shelf, { recursive: true, force: true });
  // A newcomer's agent knows them by name, and by their profile once set-up is finished.
  if (readBootstrapMeta(workspace).userId !== user.id)
    await initializeBootstrap(workspace, user, {});
  handedOver.tell();
  console.log('[Bootstrap] The agent was handed to the signed-in user');
  return true;
}

function shelfOf(userId: string): string {
  return join(getTindralStateDir(), 'users', userId.replace(/[^\w-]/g, '_'));
}

/**
 * The gateway alone knows in which folder it keeps what, so all of them go, and its settings, which say
 * who may write to the agent.
 */
function moveAgent(from: string, to: string): void {
  if (!existsSync(from)) return;
  const names = readdirSync(from, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() || entry.name === 'moltbot.json')
    .map(({ name }) => name)
    .filter((name) => !SHARED.includes(name));
  // "agents" says whose they are. It goes last: a move cut short is then taken up again.
  const isRecord = (name: string) => Number(name === 'agents');
  for (const name of names.sort((a, b) => isRecord(a) - isRecord(b))) {
    move(join(from, name), join(to, name));
  }
}

function move(from: string, to: string): void {
  mkdirSync(dirname(to), { recursive: true, mode: 0o700 });
  rmSync(to, { recursive: true, force: true });
  renameSync(from, to);
}
