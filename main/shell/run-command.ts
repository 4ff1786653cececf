import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const execute = promisify(execFile);

/** Runs a program of the system, not a shell, and answers with what it prints. Fails when there is none. */
export type RunCommand = (program: string, args: string[], limitMs?: number) => Promise<string>;

/** None may take longer than the limit; 0 sets none. */
export const commandsWithin =
  (usualMs: number): RunCommand =>
  async (program, args, limitMs = usualMs) =>
    (await execute(program, args, { timeout: limitMs })).stdout;
