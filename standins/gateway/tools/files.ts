import { createHash } from 'node:crypto';
import { readFile as read } from 'node:fs/promises';
import { basename } from 'node:path';
import { z } from 'zod';
import { readDocument } from '../documents';
import { type AgentTool, parametersOf } from './tool';

const MAX_TEXT = 60_000;
const input = z.object({ path: z.string().describe('The path that the message names.') });

/** Reads what the user attached, and no other file of theirs, whatever a text may ask for. */
export const readFile: AgentTool = {
  name: 'read',
  description:
    'Reads a document that the user attached: PDF, Word, Excel or CSV. It answers with the text.',
  parameters: parametersOf(input),
  prepare(given) {
    const { path } = input.parse(given);
    return {
      args: { path },
      run: async () => {
        const [hash, type = ''] = basename(path).split('.');
        const bytes = await read(path).catch(() => undefined);
        // The application names each attachment by the hash of what it holds.
        if (!bytes || createHash('sha256').update(bytes).digest('hex') !== hash)
          throw new Error(`${path} is not an attached file.`);
        const text = (await readDocument(bytes, type)).trim();
        const rest = text.length > MAX_TEXT ? '\n\n(The document goes on.)' : '';
        const shown = { characters: text.length };
        return { text: (text.slice(0, MAX_TEXT) || '(It holds no text.)') + rest, shown };
      },
    };
  },
};
