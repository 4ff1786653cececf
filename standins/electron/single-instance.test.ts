/*
 * Checks that a lock left by a killed process can be taken while that process still has an entry
 * in the process table. It builds such a zombie with a shell and `sleep`, and reads its state from
 * Linux's /proc.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { takeInstanceLock } from './single-instance';

test('an application that was killed holds up nobody, even before its parent has noticed', async () => {
  const folder = newFolder('instance');
  // The shell becomes a program that never asks after its child.
  const parent = spawn('sh', ['-c', 'sleep 60 & echo $!; exec sleep 60'], { stdio: 'pipe' });
  try {
    // The shell prints the number of its background `sleep`, which is the process to be killed.
    const child = Number(await once(parent.stdout, 'data'));
    const fields = (pid: number) => readFileSync(`/proc/${pid}/stat`, 'utf8').split(' ');
    // Waits until `exec` has replaced the shell, which could otherwise collect its dead child and
    // leave no zombie.
    await expect.poll(() => fields(parent.pid!)[1]).toBe('(sleep)');
    process.kill(child, 'SIGKILL');
    // The third field is the state; `Z` is a process that has ended but wasn't collected.
    await expect.poll(() => fields(child)[2]).toBe('Z');
    // Written as a holder would: its number and, from field 22, its start time. Both fit the
    // zombie, so only its state tells that it is dead.
    writeFileSync(join(folder, 'instance.lock'), `${child} ${fields(child)[21]}`);
    const lock = takeInstanceLock(folder, () => {});
    expect(lock).toBeDefined();
    lock?.release();
  } finally {
    // With its parent gone, the zombie can be collected by the system.
    parent.kill();
  }
});
