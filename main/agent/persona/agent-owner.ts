import {
  type Dirent,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { AuthUser } from '../../../bridge/sign-in';
import { Subscribers } from '../../shell/subscribers';
import { writeJsonFile } from '../../shell/write-file';
import { removeOwnKeyProfile } from '../gateway/auth-profiles';
import { getAgentWorkspaceDir, getDealFiles, getTindralStateDir } from '../state-dir';
import { initializeBootstrap, readBootstrapMeta } from './persona-files';

const leaving = new Subscribers<[]>('Agent leaving');
const handedOver = new Subscribers<[]>('Agent handed over');

/** Calls back just before the agent's files are moved: from then on nothing may be written to them. */
export const onAgentLeaving = (callback: () => void) => leaving.add(callback);

/** Calls back when the agent's files have become another user's. */
export const onAgentHandedOver = (callback: () => void) => handedOver.add(callback);

/** Folders of the machine among the agent's: those of the other users, and the practice services. */
const SHARED = ['users', 'local-services'];

/** A folder with things that go with the agent's user. The other users' wait in "users" beside them. */
interface Place {
  folder: string;
  goes(entry: Dirent): boolean;
}

function places(): Place[] {
  const deals = Object.values(getDealFiles());
  return [
    {
      folder: getTindralStateDir(),
      // The gateway alone knows in which folder it keeps what, so all of them go, and its settings,
      // which say who may write to the agent.
      goes: (entry) =>
        entry.name === 'moltbot.json' ||
        // Somebody may keep a folder elsewhere: then the link to it goes.
        ((entry.isDirectory() || entry.isSymbolicLink()) && !SHARED.includes(entry.name)),
    },
    {
      folder: dirname(getDealFiles().sessions),
      // A damaged file that was put aside begins with the name that it had.
      goes: ({ name }) => deals.some((path) => name.startsWith(basename(path))),
    },
  ];
}

interface Holding {
  /** Whose things lie in the agent's folders. What lies on this user's shelf is still on its way. */
  owner?: string;
  /** Who is to have the agent. Until they do, nobody may use it. */
  next?: AuthUser;
}

/** Holds also when it could not be written down, on a full disk for example. */
let next: AuthUser | undefined;

/** Says for whom the agent is from now on. Returns whether it has to change hands for that. */
export function reserveAgentFor(user: AuthUser): boolean {
  const holding = readHolding();
  const isTheirs =
    holding.owner === user.id &&
    readBootstrapMeta(getAgentWorkspaceDir()).userId === user.id &&
    !places().some((place) => existsSync(shelfOf(place, user.id)));
  if (isTheirs && !isAgentReserved()) return false;
  next = user;
  writeHolding({ ...holding, next });
  return true;
}

/** Whether the agent still waits to change hands. */
export function isAgentReserved(): boolean {
  return (next ?? readHolding().next) !== undefined;
}

/** Whether the agent works for this user, and so may act in their name. */
export function isAgentOf(userId: string | null): boolean {
  return userId !== null && !isAgentReserved() && readHolding().owner === userId;
}

/** Where the agent keeps its notes of this user. Fails when it isn't theirs, or no longer. */
export function getWorkspaceOf(userId: string): string {
  if (!isAgentOf(userId)) throw new Error('The user has changed');
  return getAgentWorkspaceDir();
}

/**
 * Each user of this machine has an agent of their own. When another one signs in, all that the last
 * one's knew and could do is put aside until they return: notes, conversations, deals, skills, routines,
 * the linked WhatsApp, the browser with its sign-ins. To be called while no gateway runs. When it fails, or
 * is cut short, the next call goes on from there.
 */
export function handOverAgent(): void {
  const holding = readHolding();
  const user = next ?? holding.next;
  if (!user) return;
  const { owner } = holding;
  leaving.tell();
  try {
    if (owner && owner !== user.id) {
      removeOwnKeyProfile(getTindralStateDir());
      for (const place of places()) move(place, place.folder, shelfOf(place, owner));
    }
    writeHolding({ owner: user.id, next: user });
    for (const place of places()) {
      const shelf = shelfOf(place, user.id);
      move(place, shelf, place.folder);
      rmSync(shelf, { recursive: true, force: true });
    }
    // A newcomer's agent knows them by name, and by their profile once set-up is finished.
    const workspace = getAgentWorkspaceDir();
    if (readBootstrapMeta(workspace).userId !== user.id) initializeBootstrap(workspace, user, {});
    writeHolding({ owner: user.id });
  } catch (error) {
    console.error('[Bootstrap] The agent could not be handed over:', error);
    if ((error as NodeJS.ErrnoException).code === 'ENOSPC') throw error;
    throw new Error(IN_USE, { cause: error });
  }
  next = undefined;
  handedOver.tell();
  console.log('[Bootstrap] The agent was handed to the signed-in user');
}

const IN_USE =
  'Somebody else used Tindral on this computer before, and their files could not be put aside. Please close other programs that may have them open: Tindral keeps trying.';

function holdingFile(): string {
  return join(getTindralStateDir(), 'users', 'agent.json');
}

function readHolding(): Holding {
  try {
    const { owner, next } = JSON.parse(readFileSync(holdingFile(), 'utf8'));
    return { owner, next };
  } catch {
    // An agent that never changed hands says itself whose it is.
    return { owner: readBootstrapMeta(getAgentWorkspaceDir()).userId };
  }
}

function writeHolding(holding: Holding): void {
  writeJsonFile(holdingFile(), holding, { mode: 0o600 });
}

function shelfOf({ folder }: Place, userId: string): string {
  return join(folder, 'users', userId.replace(/[^\w-]/g, '_'));
}

function move({ goes }: Place, from: string, to: string): void {
  if (!existsSync(from)) return;
  for (const entry of readdirSync(from, { withFileTypes: true }).filter(goes)) {
    const target = join(to, entry.name);
    mkdirSync(to, { recursive: true, mode: 0o700 });
    rmSync(target, { recursive: true, force: true });
    renameSync(join(from, entry.name), target);
  }
}
