import { homedir } from 'node:os';
import { join } from 'node:path';
import { app } from 'electron';

/** Where the agent gateway keeps everything: its settings, sessions and the agent's workspace. */
export function getTindralStateDir(): string {
  return join(homedir(), '.tindral');
}

/** The folder the agent works in, with the files that tell it who it is and whom it serves. */
export function getAgentWorkspaceDir(): string {
  return join(getTindralStateDir(), 'agents', 'main', 'agent');
}

/** What the agent does on a schedule for its user. */
export function getRoutinesFile(): string {
  return join(getTindralStateDir(), 'desktop-config', 'cron-routines.json');
}

/** What the agent remembers of its user's deals. */
export function getDealFiles() {
  const folder = app.getPath('userData');
  return {
    sessions: join(folder, 'deal-sessions'),
    outcomes: join(folder, 'outcome-logs.json'),
    playbook: join(folder, 'gtm-playbook.json'),
  };
}

/** The skills that ship with the application. */
export function getSkillsDir(): string {
  return app.isPackaged
    ? join(process.resourcesPath, 'skills')
    : join(app.getAppPath(), 'resources', 'skills');
}
