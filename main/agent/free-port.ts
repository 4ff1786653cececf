import { execFileSync } from 'node:child_process';

/**
 * Ends whatever listens on a port: a gateway that an earlier run left behind. Programs that merely
 * talk to the port, and this one, stay.
 */
export function killProcessOnPort(port: number): void {
  const listeners = findListeners(port).filter((pid) => pid !== process.pid);
  for (const pid of listeners) {
    try {
      process.kill(pid, 'SIGKILL');
      console.log('Killed existing process(es) on port', port);
    } catch {
      // Gone already, or not ours to end: the start then reports the port as taken.
    }
  }
}

function findListeners(port: number): number[] {
  try {
    const lines =
      process.platform === 'win32'
        ? run('netstat', ['-ano', '-p', 'TCP'])
            .filter((line) => line.includes('LISTENING') && line.includes(`:${port} `))
            .map((line) => line.trim().split(/\s+/).at(-1))
        : run('lsof', ['-nP', '-t', `-iTCP:${port}`, '-sTCP:LISTEN']);
    return [...new Set(lines.map(Number))].filter((pid) => pid > 0);
  } catch {
    return [];
  }
}

function run(command: string, args: string[]): string[] {
  return execFileSync(command, args, {
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'ignore'],
    timeout: 5_000,
  }).split('\n');
}
