import { createHash } from 'node:crypto';
import { fields, type Incoming, type Reply, text } from './http';

/**
 * A release feed as `electron-updater` reads it. Nothing newer is out until a release is published:
 * POST /updates {version}. What it installs is a small script that leaves its version beside itself.
 */
export class Releases {
  private version = '0.0.0';

  answer({ method, path, body, request }: Incoming): Reply | undefined {
    if (method === 'POST' && path === '/updates') {
      if (!request.headers['content-type']?.includes('json')) return { status: 415 };
      const version = text(fields(body).version);
      if (!/^\d+\.\d+\.\d+$/.test(version)) return { status: 400 };
      this.version = version;
      return { status: 204 };
    }
    const file = `Tindral-${this.version}.AppImage`;
    if (/^\/updates\/latest(-\w+)?\.yml$/.test(path)) return asFile(this.describe(file));
    return path === `/updates/${file}` ? asFile(this.program()) : undefined;
  }

  private program(): string {
    return `#!/bin/sh\necho ${this.version} > "$0.started"\n`;
  }

  private describe(file: string): string {
    const program = this.program();
    const sha512 = createHash('sha512').update(program).digest('base64');
    return `version: ${this.version}
path: ${file}
sha512: ${sha512}
files:
  - url: ${file}
    sha512: ${sha512}
    size: ${Buffer.byteLength(program)}
`;
  }
}

const asFile = (content: string): Reply => ({
  status: 200,
  headers: {
    'content-type': 'application/octet-stream',
    'content-length': String(Buffer.byteLength(content)),
  },
  body: content,
});
