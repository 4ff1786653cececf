/*
 * Answers in the form of Anthropic's Messages API, either by passing the call on or by building a
 * message from scriptedAnswer. Both ways write to the response themselves, outside the backend's
 * envelope, and finish with it before their promise settles. A scripted answer goes out as one
 * JSON body, or through speak as server-sent events when the request asks for a stream. Errors
 * raised here take the API's own error shape.
 */
import { randomUUID } from 'node:crypto';
import type { ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import type { Block, ModelRequest } from './model-messages';
import { type BackendCall, type BackendRoute, sendJson } from './route';
import { scriptedAnswer } from './scripted-model';

/**
 * The model API behind the backend: POST /chat/tindralbot/v1/messages. With ANTHROPIC_API_KEY set
 * the request goes on to the real one; without it a script answers.
 */
export const modelRoutes: BackendRoute[] = [
  {
    method: 'POST',
    pattern: '/chat/tindralbot/v1/messages',
    handler: (call) => {
      // Read anew for each call, so a change of the variable counts from the next request.
      const key = process.env.ANTHROPIC_API_KEY;
      return key ? forward(call, key) : play(call);
    },
  },
];

type ModelCall = Pick<BackendCall, 'request' | 'response' | 'bytes' | 'body'>;

/** Sends a call on to the real model API, and its answer back. */
export async function forward(
  { request, response, bytes }: ModelCall,
  key: string,
  path = '/v1/messages',
): Promise<void> {
  const base = process.env.ANTHROPIC_BASE_URL || 'https://api.anthropic.com';
  const beta = request.headers['anthropic-beta'];
  const gone = new AbortController();
  // Stops the model's work when the client leaves early. The event also comes after a normal end,
  // when there is nothing left to stop.
  response.on('close', () => gone.abort());
  try {
    // Sends the bytes as they came instead of the parsed body, so nothing is reordered. The body
    // is left out when empty, because fetch refuses one on a GET.
    const answer = await fetch(base + path, {
      method: request.method,
      headers: {
        'content-type': 'application/json',
        'anthropic-version': String(request.headers['anthropic-version'] ?? '2023-06-01'),
        'x-api-key': key,
        ...(beta && { 'anthropic-beta': String(beta) }),
      },
      ...(bytes.length > 0 && { body: new Uint8Array(bytes) }),
      signal: gone.signal,
    });
    // Passes on the content type alone: fetch has already unpacked the body, so the original
    // length and encoding might no longer fit.
    response.writeHead(answer.status, {
      'content-type': answer.headers.get('content-type') ?? 'application/json',
    });
    if (answer.body) await pipeline(Readable.fromWeb(answer.body as never), response);
    else response.end();
  } catch (error) {
    if (gone.signal.aborted) return;
    // Once the head is out the status can't change any more. Cutting the connection shows the
    // client that the answer is incomplete.
    if (response.headersSent) response.destroy();
    else refuse(response, 502, 'api_error', `The model API can't be reached: ${error}`);
  }
}

/** Answers by the script. */
export async function play({ request, response, body }: ModelCall): Promise<void> {
  // The cast checks nothing, hence the test of messages that follows.
  const asked = body as ModelRequest | undefined;
  if (!Array.isArray(asked?.messages) || asked.messages.length === 0) {
    refuse(response, 400, 'invalid_request_error', 'messages: at least one message is required');
    return;
  }
  const isRouter = request.headers['x-tindral-source'] === 'router';
  // The origin lets the scripted browser open the made-up website on this same server.
  const content = scriptedAnswer(asked, isRouter, `http://${request.headers.host}`);
  const message = {
    id: `msg_${randomUUID()}`,
    type: 'message',
    role: 'assistant',
    model: asked.model,
    stop_reason: content.some(({ type }) => type === 'tool_use') ? 'tool_use' : 'end_turn',
    stop_sequence: null,
    usage: { input_tokens: sizeOf(asked.messages), output_tokens: sizeOf(content) },
  };
  if (asked.stream) await speak(response, message, content);
  else sendJson(response, 200, { ...message, content });
}

/** Streams the answer piece by piece, about as fast as a model speaks. */
async function speak(response: ServerResponse, message: object, content: Block[]): Promise<void> {
  // Milliseconds between pieces. With 0, or a value that is no number, the whole answer goes out
  // without waiting.
  const pause = Number(process.env.TINDRAL_MODEL_CHUNK_MS ?? 20);
  const send = (type: string, data: object) =>
    response.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`);
  // The stop reason is held back: message_start says null, and message_delta gives it at the end.
  const { stop_reason, usage, ...start } = message as { stop_reason: string; usage: object };

  response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-cache' });
  send('message_start', { message: { ...start, content: [], stop_reason: null, usage } });
  for (const [index, block] of content.entries()) {
    const isText = block.type === 'text';
    // A tool call starts with an empty input. Its JSON follows in pieces that can be parsed only
    // when joined.
    send('content_block_start', {
      index,
      content_block: isText ? { type: 'text', text: '' } : { ...block, input: {} },
    });
    // Joined together, the pieces give back the text with all its white space.
    for (const piece of pieces(isText ? block.text : JSON.stringify(block.input))) {
      // Without this the loop would go on pausing for a client that has left.
      if (response.destroyed) return;
      const delta = isText
        ? { type: 'text_delta', text: piece }
        : { type: 'input_json_delta', partial_json: piece };
      send('content_block_delta', { index, delta });
      if (pause > 0) await wait(pause);
    }
    send('content_block_stop', { index });
  }
  send('message_delta', { delta: { stop_reason, stop_sequence: null }, usage });
  send('message_stop', {});
  response.end();
}

/** Two or three words at a time. */
const pieces = (text: string) => text.match(/(?:\s*\S+){1,3}\s*|\s+/g) ?? [];

/**
 * A rough count of four characters to a token, rounded up: 7 characters of JSON count as 2.
 */
const sizeOf = (value: unknown) => Math.ceil(JSON.stringify(value).length / 4);

export const refuse = (response: ServerResponse, status: number, type: string, message: string) =>
  sendJson(response, status, { type: 'error', error: { type, message } });
