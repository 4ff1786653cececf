// What the skills' scripts have in common: reading the command line, calling the backend through
// the application, and printing the outcome for the agent.

/**
 * Runs the command that the first argument names with the options that follow it. What it returns is
 * printed as JSON, after it the progress signal, if any. A failure goes to the error output.
 * @param {Record<string, (options: Record<string, string>) => Promise<{ result: unknown, signal?: string }>>} commands
 */
export async function main(commands) {
  try {
    const [name = '', ...rest] = process.argv.slice(2);
    if (!Object.hasOwn(commands, name))
      throw new Error(`"${name}" is not a command. There are ${Object.keys(commands).join(', ')}.`);
    const { result, signal } = await commands[name](readOptions(rest));
    console.log(JSON.stringify(result, null, 2));
    if (signal) console.log(signal);
  } catch (error) {
    console.error(error.message);
    process.exitCode = 1;
  }
}

/** `--table-id X` becomes `table_id: X`. */
function readOptions(args) {
  const options = {};
  for (let index = 0; index < args.length; index += 2) {
    const [flag, value] = [args[index], args[index + 1]];
    if (!flag.startsWith('--')) throw new Error(`"${flag}" should be an option such as --query.`);
    if (value === undefined) throw new Error(`${flag} needs a value.`);
    options[flag.slice(2).replaceAll('-', '_')] = value;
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

/** Calls the backend and answers with its data. Path parts and queries come encoded. */
export async function backend(method, path, body) {
  const { TINDRAL_BACKEND_URL: base, TINDRAL_PROXY_SECRET: secret } = process.env;
  if (!base || !secret)
    throw new Error('The application is not signed in, so there is no backend.');
  const response = await fetch(`${base}${path}`, {
    method,
    headers: { authorization: `Bearer ${secret}`, 'content-type': 'application/json' },
    body: body && JSON.stringify(body),
  }).catch(() => {
    throw new Error("The backend can't be reached. Try again in a few seconds.");
  });
  const answer = await response.json().catch(() => ({}));
  if (!response.ok || answer.success === false) {
    const why = answer.message ?? answer.error ?? 'no reason given';
    throw new Error(`The backend refused this (HTTP ${response.status}): ${why}`);
  }
  return answer.data ?? answer;
}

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
