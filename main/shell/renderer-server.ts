import { randomInt } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { extname, join, normalize, sep } from 'node:path';
import { writeFileWhole } from './write-file';

const MIME_TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'application/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
};

export interface LocalServer {
  port: number;
  /** The port of the page's address: another one than `port` while another program has that. */
  pagePort: number;
  close: () => void;
}

/**
 * Serves the built page on the loopback interface. What the page stores belongs to its address, so
 * the port is kept in `portFile` and used again. While another program has it, the system chooses
 * one, and the page is to be brought to its address by other means.
 */
export async function startLocalServer(
  rendererDir: string,
  portFile: string,
): Promise<LocalServer> {
  const server = createServer((request, response) => {
    void serve(rendererDir, request, response);
  });
  // Losing it would lose everything that the page has stored, so there are two.
  const portFiles = [portFile, `${portFile}.copy`];
  const ports = portFiles.map(readPort);
  const kept = ports.find((port) => port !== undefined);
  if (kept !== undefined) await listen(server, kept).catch(() => listen(server, 0));
  const pagePort = kept ?? (await listenOnNewPort(server));
  for (const [at, file] of portFiles.entries())
    if (ports[at] !== pagePort) keepPort(file, pagePort);

  const address = server.address();
  if (!address || typeof address === 'string') {
    server.close();
    throw new Error('Failed to get server address');
  }
  console.log(`[LocalServer] Serving renderer on http://127.0.0.1:${address.port}`);
  return {
    port: address.port,
    pagePort,
    close: () => {
      server.close();
      server.closeAllConnections();
    },
  };
}

function readPort(file: string): number | undefined {
  try {
    const text = readFileSync(file, 'utf8').trim();
    // The whole of a port as `listenOnNewPort` takes it, not the rest of a damaged one.
    return /^2\d{4}$/.test(text) ? Number(text) : undefined;
  } catch {
    return undefined;
  }
}

function keepPort(file: string, port: number): void {
  try {
    writeFileWhole(file, String(port));
  } catch (error) {
    console.warn('[LocalServer] The page will have another address next time:', error);
  }
}

/** Takes a port below those that systems hand out to others at random, so that it stays free. */
async function listenOnNewPort(server: Server): Promise<number> {
  for (let attempt = 0; attempt < 20; attempt++) {
    const port = randomInt(20_000, 30_000);
    try {
      await listen(server, port);
      return port;
    } catch {
      // Taken: try another.
    }
  }
  throw new Error('No free port for the page');
}

function listen(server: Server, port: number): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', () => {
      server.off('error', reject);
      resolve();
    });
  });
}

async function serve(rendererDir: string, request: IncomingMessage, response: ServerResponse) {
  const path = decodedPath(request.url);
  if (path === null) return void response.writeHead(400).end();

  const file = normalize(join(rendererDir, path === '/' ? 'index.html' : path));
  if (file !== rendererDir && !file.startsWith(rendererDir + sep)) {
    return void response.writeHead(403).end();
  }
  // The page routes itself: an address that names no file is the page.
  const found = existsSync(file) ? file : join(rendererDir, 'index.html');
  try {
    const body = await readFile(found);
    response.writeHead(200, {
      'Content-Type': MIME_TYPES[extname(found).toLowerCase()] ?? 'application/octet-stream',
      'Content-Length': body.length,
    });
    response.end(body);
  } catch {
    response.writeHead(500).end();
  }
}

function decodedPath(target = '/'): string | null {
  try {
    const path = decodeURIComponent(target.split('?', 1)[0] || '/');
    return path.includes('\0') ? null : path;
  } catch {
    return null;
  }
}
