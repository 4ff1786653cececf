import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { AuthUser } from '../../../bridge/sign-in';
import { Subscribers } from '../../shell/subscribers';
import { stopGateway } from '../gateway/gateway-process';
import { getAgentWorkspaceDir, getRoutinesFile, getTindralStateDir } from '../state-dir';
import { BOOTSTRAP_META_FILE, initializeBootstrap, readBootstrapMeta } from './persona-files';

const handedOver = new Subscribers<[]>('Agent handed over');

/** Calls back when the agent's files have become another user's. */
export function onAgentHandedOver(callback: () => void): void {
  handedOver.add(callback);
}

/**
 * Each user of this machine has an agent of their own. When another one signs in, what the last one's
 * knew, noted and talked about is put aside until they return, and the gateway is left stopped.
 * Returns whether the agent changed hands.
 */
export async function giveAgentTo(user: AuthUser): Promise<boolean> {
  const workspace = getAgentWorkspaceDir();
  const owner = readBootstrapMeta(workspace).userId;
  if (owner === user.id) return false;
  // It writes these files while it runs.
  await stopGateway();
  if (owner) {
    moveAgent(homeOfAgent(), shelfOf(owner));
    moveAgent(shelfOf(user.id), homeOfAgent());
  }
  // A newcomer's agent knows them by name, and by their profile once set-up is finished.
  if (readBootstrapMeta(workspace).userId !== user.id)
    await initializeBootstrap(workspace, user, {});
  handedOver.tell();
  console.log('[Bootstrap] The agent was handed to the signed-in user');
  return true;
}

interface AgentPlace {
  workspace: string;
  /** The gateway's record of every conversation, its own "main" among them. */
  sessions: string;
  routines: string;
}

function homeOfAgent(): AgentPlace {
  const workspace = getAgentWorkspaceDir();
  return {
    workspace,
    sessions: join(dirname(workspace), 'sessions'),
    routines: getRoutinesFile(),
  };
}

function shelfOf(userId: string): AgentPlace {
  const shelf = join(getTindralStateDir(), 'users', userId.replace(/[^\w-]/g, '_'));
  return {
    workspace: join(shelf, 'workspace'),
    sessions: join(shelf, 'sessions'),
    routines: join(shelf, 'cron-routines.json'),
  };
}

function moveAgent(from: AgentPlace, to: AgentPlace): void {
  move(from.sessions, to.sessions);
  move(from.routines, to.routines);
  const names = existsSync(from.workspace) ? readdirSync(from.workspace).filter(isPersonal) : [];
  // The record of whose files they are goes last: a move cut short is then taken up again.
  const isRecord = (name: string) => Number(name === BOOTSTRAP_META_FILE);
  for (const name of names.sort((a, b) => isRecord(a) - isRecord(b))) {
    move(join(from.workspace, name), join(to.workspace, name));
  }
}

/** Persona, notes and preferences, but not the gateway's settings, nor what is linked to it. */
function isPersonal(name: string): boolean {
  if (name === 'CONNECTIONS.md') return false;
  return (
    name.endsWith('.md') || ['memory', 'onboarding-prefs.json', BOOTSTRAP_META_FILE].includes(name)
  );
}

function move(from: string, to: string): void {
  if (!existsSync(from)) return;
  mkdirSync(dirname(to), { recursive: true, mode: 0o700 });
  rmSync(to, { recursive: true, force: true });
  renameSync(from, to);
}
