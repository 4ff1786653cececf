import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { app } from 'electron';

/** The gateway's entry script in an installed application, its launcher in a development tree. */
export function getGatewayPath(): string {
  if (app.isPackaged) {
    return join(
      process.resourcesPath,
      'app.asar.unpacked',
      'node_modules',
      'moltbot',
      'moltbot.mjs',
    );
  }
  const name = process.platform === 'win32' ? 'moltbot.cmd' : 'moltbot';
  const launcher = join(app.getAppPath(), 'node_modules', '.bin', name);
  return existsSync(launcher) ? launcher : 'moltbot';
}

/** The Node that runs the entry script. */
export function getNodePath(): string {
  if (!app.isPackaged) return 'node';
  const name = process.platform === 'win32' ? 'node.exe' : `node-${process.arch}`;
  const bundled = join(process.resourcesPath, 'bin', name);
  if (existsSync(bundled)) return bundled;
  console.warn(`No bundled Node at ${bundled}; falling back to the system's node`);
  return 'node';
}

export function spawnGateway(args: string[], env: NodeJS.ProcessEnv): ChildProcess {
  const stdio: ['ignore', 'pipe', 'pipe'] = ['ignore', 'pipe', 'pipe'];
  const path = getGatewayPath();
  if (app.isPackaged) return spawn(getNodePath(), [path, ...args], { env, stdio });
  // Windows runs a development tree's launcher, a command file, only through its shell.
  const shell = process.platform === 'win32';
  return spawn(shell ? `"${path}"` : path, args, { env, stdio, shell });
}

/** The gateway's environment, which the skills' scripts inherit. */
export function gatewayEnvironment(
  own: NodeJS.ProcessEnv,
  stateDir: string,
  proxy: { urls: { backend: string }; secret: string } | null,
): NodeJS.ProcessEnv {
  // The key to our store of secrets is not for the agent.
  const { TINDRAL_ENCRYPTION_KEY: _, ...rest } = own;
  return {
    ...rest,
    MOLTBOT_STATE_DIR: stateDir,
    ...(proxy && {
      TINDRAL_BACKEND_URL: proxy.urls.backend,
      TINDRAL_PROXY_SECRET: proxy.secret,
    }),
  };
}
