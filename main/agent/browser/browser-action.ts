import { fieldsOf, textIn } from '../../../bridge/shared/json';
import { extractActionDetails } from './action-details';

/** A tool call in short, for the page to show as a step. */
export interface ParsedBrowserAction {
  actionType: string;
  target?: string;
  details?: string;
}

const BROWSER_TOOL_RE =
  /browser|computer|navigate|click|type|page|screenshot|playwright|puppeteer|selenium|mouse|keyboard|scroll/i;

/** Searching the web and fetching a page need no browser. */
export function isBrowserTool(toolName: string): boolean {
  return BROWSER_TOOL_RE.test(toolName);
}

/** `sayings` is what the agent just said it does: it describes steps that come without input. */
export function parseBrowserAction(
  toolName: string,
  toolInput: unknown,
  sayings = '',
): ParsedBrowserAction {
  const input = fieldsOf(toolInput) as Input;
  return (
    byAction(input) ??
    byInput(toolName, input) ??
    byName(toolName.toLowerCase(), input) ??
    bySayings(toolName, sayings) ?? { actionType: 'browser' }
  );
}

type Input = Record<string, unknown>;

function byAction(input: Input): ParsedBrowserAction | undefined {
  const action = textIn(input.action)?.toLowerCase() ?? '';
  const element = textIn(input.elementName);
  const at = Array.isArray(input.coordinate) && `(${input.coordinate.slice(0, 2).join(', ')})`;
  switch (action) {
    case 'screenshot':
      return { actionType: 'screenshot', details: 'page' };
    case 'click':
    case 'left_click':
    case 'right_click':
    case 'double_click': {
      if (!element) return { actionType: 'click', target: at ? `position ${at}` : 'element' };
      const kind = /double|right/.exec(action)?.[0];
      return { actionType: 'click', target: `"${element}"`, details: kind && `${kind}-click` };
    }
    case 'type':
    case 'key':
      return typing(textIn(input.text) ?? textIn(input.key), textIn(input.fieldName));
    case 'scroll':
      return { actionType: 'scroll', target: textIn(input.direction) ?? 'down' };
    case 'mouse_move':
      if (element) return { actionType: 'move', target: `to "${element}"` };
      return at ? { actionType: 'move', target: `to ${at}` } : undefined;
    case 'wait':
      return { actionType: 'wait', target: `${input.duration ?? 1}s` };
    default:
      return undefined;
  }
}

function typing(words?: string, field?: string): ParsedBrowserAction {
  if (words && field) {
    return { actionType: 'type', target: `"${words.slice(0, 30)}"`, details: `in ${field}` };
  }
  if (words) return { actionType: 'type', target: `"${words.slice(0, 35)}"` };
  return field
    ? { actionType: 'type', details: `in ${field} field` }
    : { actionType: 'type', target: 'text' };
}

function byInput(toolName: string, input: Input): ParsedBrowserAction | undefined {
  const url = textIn(input.url);
  if (url) return visiting(url);
  const path = textIn(input.file_path) ?? textIn(input.path);
  if (path) {
    const verb = /read|write|edit/.exec(toolName)?.[0];
    const details = verb && { read: 'reading', write: 'writing', edit: 'editing' }[verb];
    return { actionType: 'file', target: path.split('/').at(-1) || path, details };
  }
  const command = textIn(input.command);
  if (command) return { actionType: 'command', target: command.slice(0, 45) };
  const query = textIn(input.pattern) ?? textIn(input.query);
  return query ? { actionType: 'search', target: `"${query.slice(0, 30)}"` } : undefined;
}

function visiting(url: string): ParsedBrowserAction {
  if (!URL.canParse(url)) return { actionType: 'navigate', target: url.slice(0, 35) };
  const { hostname, pathname } = new URL(url);
  const details = pathname === '/' ? undefined : pathname.slice(0, 20);
  return { actionType: 'navigate', target: hostname.replace('www.', ''), details };
}

function byName(name: string, input: Input): ParsedBrowserAction | undefined {
  const element = textIn(input.elementName);
  const field = textIn(input.fieldName);
  if (name.includes('screenshot')) return { actionType: 'screenshot', target: 'page' };
  if (name.includes('click'))
    return { actionType: 'click', target: element ? `"${element}"` : 'element' };
  if (name.includes('type'))
    return { actionType: 'type', ...(field ? { details: `in ${field}` } : { target: 'text' }) };
  if (name.includes('scroll')) return { actionType: 'scroll', target: 'down' };
  return name.includes('navigate') ? { actionType: 'navigate' } : undefined;
}

function bySayings(toolName: string, sayings: string): ParsedBrowserAction | undefined {
  if (!sayings || !isBrowserTool(toolName)) return undefined;
  const { url, action, elementName, text } = extractActionDetails(sayings);
  if (url) return { actionType: 'navigate', target: visiting(url).target };
  if (elementName && action === 'click') return { actionType: 'click', target: `"${elementName}"` };
  if (text && action === 'type') return typing(text);
  if (action === 'scroll') return { actionType: 'scroll', target: 'down' };
  if (action === 'screenshot' || action === 'navigate')
    return { actionType: action, target: 'page' };
  return undefined;
}
