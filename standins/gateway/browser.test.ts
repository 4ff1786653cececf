/*
 * Drives a spawned gateway through a client and checks what the agent does with a browser and with
 * attached files. One test follows the tool steps in the streamed frames, the other compares two
 * files that differ only in name.
 */
import { createHash } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openClient, openGateway } from './gateway-fixture';

test('opens a website, clicks, types, looks, and says what it found', async () => {
  const { port } = await openGateway();
  const client = await openClient(port);
  await client.send('run-1', 'Open your browser');
  const { text } = await client.result('run-1');
  expect(text).toContain('**€228 a month**');
  // Only the result phase of a tool call is kept, so a call counts once, and the match below
  // demands exactly four steps in this order.
  const steps = client.frames.flatMap(({ payload }) =>
    payload?.stream === 'tool' && payload.data?.phase === 'result' ? [payload.data] : [],
  );
  expect(steps).toMatchObject([
    {
      name: 'browser',
      args: { action: 'navigate' },
      result: { title: expect.stringContaining('Planning') },
    },
    { args: { action: 'click', elementName: 'Prices' } },
    { args: { action: 'type', fieldName: 'People in your team', text: '12' } },
    { args: { action: 'screenshot' }, result: { url: expect.stringMatching(/people=12$/) } },
  ]);
});

test('reads what the user attached, and no other file', async () => {
  const { port, stateDir } = await openGateway();
  const client = await openClient(port);
  const content = 'Name\nAda';
  const attach = (name: string) => {
    const path = join(stateDir, name);
    writeFileSync(path, content);
    return `Look\n\n[Attached file: people.csv]\nFile saved at: ${path}\n(1 KB, text/csv)`;
  };
  // The accepted name is the SHA-256 of the content plus its extension. `secret.csv` holds the
  // same 8 characters, so its name alone gets it refused.
  await client.send('run-1', attach(`${createHash('sha256').update(content).digest('hex')}.csv`));
  expect((await client.result('run-1')).text).toMatch(/I have read it: 8 [\s\S]*> Ada/);
  await client.send('run-2', attach('secret.csv'));
  expect((await client.result('run-2')).text).toContain('is not an attached file');
});
