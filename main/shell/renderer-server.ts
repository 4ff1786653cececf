import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { extname, join, normalize, sep } from 'node:path';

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
  close: () => void;
}

/** Serves the built page on the loopback interface, on a port that the system chooses. */
export async function startLocalServer(rendererDir: string): Promise<LocalServer> {
  const server = createServer((request, response) => {
    void serve(rendererDir, request, response);
  });
  await listening(server);
  const address = server.address();
  if (!address || typeof address === 'string') {
    server.close();
    throw new Error('Failed to get server address');
  }
  console.log(`[LocalServer] Serving renderer on http://127.0.0.1:${address.port}`);
  return {
    port: address.port,
    close: () => {
      server.close();
      server.closeAllConnections();
    },
  };
}

function listening(server: Server): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, '127.0.0.1', () => resolve());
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
