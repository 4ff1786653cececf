import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, readlinkSync } from 'node:fs';

/** The state of a listening socket in the kernel's tables. */
const LISTENING = '0A';

/**
 * Ends whatever listens on one of the ports: a gateway that an earlier run left behind. Programs that
 * merely talk to them, and this one, stay.
 */
export function killProcessOnPort(...ports: number[]): void {
  const listeners = findListeners(ports).filter((pid) => pid !== process.pid);
  for (const pid of listeners) {
    try {
      process.kill(pid, 'SIGKILL');
      console.log('Killed existing process(es) on port', ports.join(' or '));
    } catch {
      // Gone already, or not ours to end: the start then reports the port as taken.
    }
  }
}

function findListeners(ports: readonly number[]): number[] {
  try {
    const lines =
      process.platform === 'win32'
        ? run('netstat', ['-ano', '-p', 'TCP'])
            .filter((line) => line.includes('LISTENING'))
            .filter((line) => ports.some((port) => line.includes(`:${port} `)))
            .map((line) => line.trim().split(/\s+/).at(-1))
        : process.platform === 'linux'
          ? listenersOnLinux(ports)
          : run('lsof', ['-nP', '-t', `-iTCP:${ports.join()}`, '-sTCP:LISTEN']);
    return [...new Set(lines.map(Number))].filter((pid) => pid > 0);
  } catch {
    return [];
  }
}

/** Asks the kernel itself: few Linux systems come with lsof. */
function listenersOnLinux(ports: readonly number[]): string[] {
  const suffixes = ports.map((port) => `:${port.toString(16).toUpperCase().padStart(4, '0')}`);
  const sockets = ['/proc/net/tcp', '/proc/net/tcp6']
    .filter((table) => existsSync(table))
    .flatMap((table) => readFileSync(table, 'utf8').split('\n'))
    .map((line) => line.trim().split(/\s+/))
    .filter(
      ([, local, , state]) =>
        state === LISTENING && suffixes.some((suffix) => local?.endsWith(suffix)),
    )
    .map((columns) => `socket:[${columns[9]}]`);
  if (sockets.length === 0) return [];
  return readdirSync('/proc').filter(
    (pid) => /^\d+$/.test(pid) && openFiles(pid).some((file) => sockets.includes(file)),
  );
}

/** None of a process that has ended meanwhile, or that is another user's. */
function openFiles(pid: string): string[] {
  const folder = `/proc/${pid}/fd`;
  const names = attempt(() => readdirSync(folder)) ?? [];
  return names.flatMap((name) => attempt(() => readlinkSync(`${folder}/${name}`)) ?? []);
}

function attempt<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

function run(command: string, args: string[]): string[] {
  return execFileSync(command, args, {
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'ignore'],
    timeout: 5_000,
  }).split('\n');
}
