/*
 * Turns the tool calls of a reply into what the action trace shows. categorize walks them in
 * order: searches and sites are told once for the whole reply, while other calls become steps that
 * merge only with the one right before. getToolLabel words a step, and readFields lets both read
 * an input whose shape isn't known.
 */
import { fieldsOf } from '../../../../bridge/shared/json';
import { hostOf } from '../../../app/addresses';
import { describeSkillStep, type ToolCallRecord } from '../../core';

export interface Actions {
  searches: { query: string }[];
  sites: { hostname: string; url: string }[];
  /** A step told once for several calls has failed if the last of them has. */
  steps: { label: string; isGeneric: boolean; hasFailed: boolean }[];
}

/** What is said of a program that says nothing to the user. */
const GENERIC_LABEL = 'Processing';

/** Sorts what the agent did into searches, sites and other steps, each told once. */
export function categorize(
  toolCalls: readonly Pick<ToolCallRecord, 'tool' | 'input' | 'failed'>[],
): Actions {
  const actions: Actions = { searches: [], sites: [], steps: [] };
  const { searches, sites, steps } = actions;

  const addSite = (url: string) => {
    // Sites are told apart by host: a second page of the same host adds nothing, and the first
    // address is kept. Without a host there is no entry.
    const hostname = hostOf(url);
    if (hostname && !sites.some((site) => site.hostname === hostname)) {
      sites.push({ hostname, url });
    }
  };

  for (const { tool, input, failed = false } of toolCalls) {
    const name = tool.toLowerCase();
    const field = readFields(input);
    if (name === 'web_search') {
      const query = field('query');
      if (query && !searches.some((search) => search.query === query)) searches.push({ query });
    } else if (name === 'web_fetch') {
      addSite(field('url'));
    } else if (name === 'browser' && /^(navigate|open)$/i.test(field('action'))) {
      // Just navigate and open get here; a browser's snapshot or act becomes a step below.
      addSite(field('targetUrl') || field('url'));
    } else {
      const label = getToolLabel(tool, input);
      const isGeneric = label === GENERIC_LABEL;
      const before = steps.at(-1);
      // Reading a.ts twice, then b.ts, then a.ts again gives three steps, as only neighbours
      // merge. For the first step there is no neighbour, so it is pushed.
      const isRepeat = before && ((isGeneric && before.isGeneric) || label === before.label);
      if (isRepeat) before.hasFailed = failed;
      else steps.push({ label, isGeneric, hasFailed: failed });
    }
  }
  return actions;
}

const LABELS: Record<string, string> = {
  edit: 'Editing a file',
  apply_patch: 'Editing a file',
  sessions_spawn: 'Starting a sub-task',
  sessions_send: 'Coordinating tasks',
  memory_search: 'Checking memory',
  memory_get: 'Recalling info',
  message: 'Sending a message',
  image: 'Generating an image',
  tts: 'Generating audio',
  cron: 'Managing schedule',
  canvas: 'Updating display',
};

export function getToolLabel(toolName: string, input: unknown): string {
  const name = toolName.toLowerCase();
  const field = readFields(input);
  // Attachments are stored under names that say nothing.
  const file = field('path')
    .split('/')
    .pop()
    ?.replace(/^[0-9a-f]{64}\.\w+$/, '');
  switch (name) {
    case 'browser': {
      const action = field('action').toLowerCase();
      if (action === 'screenshot' || action === 'snapshot') return 'Taking a screenshot';
      return action === 'act' ? 'Interacting with page' : 'Using the browser';
    }
    case 'exec':
    case 'bash':
    case 'process':
      // A command that describeSkillStep has no words for becomes the generic label, and a run of
      // those shows as one step.
      return describeSkillStep(field('command')) ?? GENERIC_LABEL;
    case 'read':
      // The path src/app/main.ts gives Reading main.ts. A missing path, one that ends in a slash
      // or a stored attachment's name gives Reading a file.
      return `Reading ${file || 'a file'}`;
    case 'write':
      return `Writing ${file || 'a file'}`;
    default:
      // Own keys only: a tool named constructor would otherwise find what objects inherit and
      // return a function as its label.
      return Object.hasOwn(LABELS, name) ? LABELS[name]! : 'Working...';
  }
}

/** A tool's input comes from the agent: only its texts are of use. */
function readFields(input: unknown): (name: string) => string {
  const fields = fieldsOf(input);
  // A missing field and one that isn't a string both read as empty, so callers can fall back with
  // a plain "or".
  return (name) => (typeof fields[name] === 'string' ? fields[name] : '');
}
