// What the skills' scripts have in common: reading the command line, calling the backend through
// the application, and printing the outcome for the agent.

/**
 * @typedef {object} Command
 * @property {string[]} [takes] The options' names, such as "table-id". There are no others.
 * @property {(options: Record<string, string>) => Promise<{ result: unknown, signal?: string }>} run
 *   The options come with their names written as `table_id`.
 */

/**
 * Runs the command that the first argument names with the options that follow it. What it returns is
 * printed as JSON, after it the progress signal, if any. A failure goes to the error output.
 * @param {Record<string, Command>} commands
 */
export async function main(commands) {
  try {
    const [name = '', ...rest] = process.argv.slice(2);
    if (!Object.hasOwn(commands, name))
      throw new Error(`"${name}" is not a command. There are ${Object.keys(commands).join(', ')}.`);
    const { takes = [], run } = commands[name];
    const { result, signal } = await run(readOptions(name, takes, rest));
    console.log(JSON.stringify(result));
    if (signal) console.log(signal);
  } catch (error) {
    console.error(error.message);
    process.exitCode = 1;
  }
}

/** An option that is passed over would be a promise to the user that nobody keeps. */
function readOptions(command, takes, args) {
  const options = {};
  for (let index = 0; index < args.length; index += 2) {
    const [flag, value] = [args[index], args[index + 1]];
    const name = flag.replace(/^--/, '');
    if (name === flag || !takes.includes(name)) {
      const known = takes.map((one) => `--${one}`).join(', ') || 'none';
      throw new Error(
        `Nothing was done: "${flag}" is no option of ${command}. Its options are: ${known}.`,
      );
    }
    if (value === undefined) throw new Error(`${flag} needs a value.`);
    const key = name.replaceAll('-', '_');
    if (key in options) throw new Error(`${flag} is there twice.`);
    options[key] = value;
  }
  return options;
}

export function required(options, name) {
  const value = options[name]?.trim();
  if (!value) throw new Error(`--${name.replaceAll('_', '-')} is missing.`);
  return value;
}

export function wholeNumber(options, name, fallback, max) {
  if (options[name] === undefined) return fallback;
  const value = Number(options[name]);
  if (!Number.isInteger(value) || value < 1 || value > max)
    throw new Error(`--${name.replaceAll('_', '-')} must be a whole number from 1 to ${max}.`);
  return value;
}

/** Whoever runs a command may end it after two minutes, and then nobody is told what became of it. */
const ANSWER_LIMIT_MS = 60_000;

/**
 * Calls the backend and answers with its data. Path parts and queries come encoded. When the answer to
 * a change is lost, the change may have been made.
 */
export async function backend(method, path, body) {
  const { TINDRAL_BACKEND_URL: base, TINDRAL_PROXY_SECRET: secret } = process.env;
  if (!base || !secret)
    throw new Error('The application is not signed in, so there is no backend.');
  let response;
  let answer;
  try {
    response = await fetch(`${base}${path}`, {
      method,
      headers: { authorization: `Bearer ${secret}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
      signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
    });
    answer = JSON.parse((await response.text()) || '{}') ?? {};
  } catch {
    throw new Error(method === 'GET' ? UNREACHABLE : UNKNOWN);
  }
  if (response.ok && answer.success !== false) return answer.data ?? answer;
  const why = answer.message ?? answer.error ?? answer.detail ?? 'no reason given';
  if (response.status >= 500 && method !== 'GET') throw new Error(`${UNKNOWN} (${why})`);
  throw new Error(`The backend refused this (HTTP ${response.status}): ${why}`);
}

const UNREACHABLE = "The backend can't be reached. Try again in a few seconds.";
const UNKNOWN =
  "The connection was lost, so it isn't known whether this was done. Don't repeat it: look first whether it was, or tell the user.";

const LOOK_EVERY_MS = 1_000;

/**
 * Looks at work that goes on in the background until it is over, for `--wait` seconds at most. So the
 * agent can follow it in a few calls instead of asking without a pause.
 * @template T
 * @param {Record<string, string>} options
 * @param {() => Promise<T>} look
 * @param {(state: T) => boolean} isOver
 */
export async function follow(options, look, isOver) {
  const end = Date.now() + wholeNumber(options, 'wait', 10, 60) * 1000;
  for (;;) {
    const state = await look();
    const left = end - Date.now();
    if (isOver(state) || left <= 0) return state;
    await new Promise((resolve) => setTimeout(resolve, Math.min(left, LOOK_EVERY_MS)));
  }
}

/** The rows of a dataset, each as a record of its cells by column name. */
export async function rowsOf(table) {
  const answer = await backend('GET', `/leads/tables/${table}`);
  const rows = Array.isArray(answer) ? answer : (answer.leads ?? answer.rows ?? []);
  return rows.map((row) => row.data ?? row.cells);
}

/** Whether a cell tells nothing. A search that finds nothing writes "Unknown". */
export const isBlank = (value) => /^(unknown|none|n\/?a|[-–—]?)$/i.test(String(value ?? '').trim());

export function tableOf(options) {
  const id = required(options, 'table_id');
  if (!/^[0-9a-f-]{36}$/i.test(id)) throw new Error('--table-id must be the id of a dataset.');
  return id;
}

/** A query string of the values that are there. */
export function query(values) {
  const given = Object.entries(values).filter(([, value]) => value !== undefined);
  return given.length > 0 ? `?${new URLSearchParams(given.map(([k, v]) => [k, String(v)]))}` : '';
}

/** A line that the application reads out of the agent's reply and shows as progress. */
export const progress = (kind, record) => `<<tindral:${kind}:${JSON.stringify(record)}>>`;
