import {
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  watch,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';

export interface InstanceLock {
  release(): void;
}

type OnLaunch = (argv: string[], folder: string) => void;

/**
 * Takes the lock of a data folder. While another living process holds it, that process is handed
 * this launch's arguments instead, through a file, so that nothing has to be awaited here.
 */
export function takeInstanceLock(folder: string, onLaunch: OnLaunch): InstanceLock | undefined {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const lock = join(folder, 'instance.lock');
  const launches = join(folder, 'launches');
  const own = `${process.pid} ${startOf(process.pid)}`;
  const draft = `${lock}.${process.pid}`;

  writeFileSync(draft, own, { mode: 0o600 });
  try {
    while (!tryLink(draft, lock)) {
      const holder = read(lock);
      if (holder === undefined) continue;
      if (isAlive(holder)) {
        leaveLaunch(launches);
        return undefined;
      }
      // Moved away before it goes, so that two launches can't both clear what only one has seen.
      const stale = `${lock}.stale-${process.pid}`;
      try {
        renameSync(lock, stale);
      } catch {
        continue;
      }
      if (read(stale) !== holder) tryLink(stale, lock);
      rmSync(stale, { force: true });
    }
  } finally {
    rmSync(draft, { force: true });
  }

  rmSync(launches, { recursive: true, force: true });
  mkdirSync(launches, { mode: 0o700 });
  const watcher = watch(launches, () => takeLaunches(launches, onLaunch));
  watcher.unref();
  const release = () => {
    watcher.close();
    if (read(lock) === own) rmSync(lock, { force: true });
  };
  process.once('exit', release);
  return { release };
}

function leaveLaunch(launches: string): void {
  const path = join(launches, `${process.pid}-${Date.now()}`);
  mkdirSync(launches, { recursive: true, mode: 0o700 });
  writeFileSync(`${path}.tmp`, JSON.stringify([process.argv, process.cwd()]), { mode: 0o600 });
  renameSync(`${path}.tmp`, path);
}

function takeLaunches(launches: string, onLaunch: OnLaunch): void {
  let names: string[];
  try {
    names = readdirSync(launches);
  } catch {
    return;
  }
  for (const name of names.filter((name) => !name.endsWith('.tmp')).sort()) {
    const text = read(join(launches, name));
    rmSync(join(launches, name), { force: true });
    if (text) onLaunch(...(JSON.parse(text) as [string[], string]));
  }
}

function isAlive(holder: string): boolean {
  const [pid = '0', start] = holder.split(' ');
  try {
    process.kill(Number(pid), 0);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EPERM') return false;
  }
  return startOf(Number(pid)) === start;
}

/**
 * When a process started, so that another one that was later given its number isn't taken for it.
 * Nothing for one that has ended and only waits for its parent to notice.
 */
function startOf(pid: number): string {
  const stat = read(`/proc/${pid}/stat`);
  const fields = stat?.slice(stat.lastIndexOf(')') + 2).split(' ') ?? [];
  return fields[0] === 'Z' ? '' : (fields[19] ?? '');
}

function read(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return undefined;
  }
}

function tryLink(from: string, to: string): boolean {
  try {
    linkSync(from, to);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    throw error;
  }
}
