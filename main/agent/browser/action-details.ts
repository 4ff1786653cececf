/** What a sentence of the agent's says about a step in its browser. */
export interface ActionDetails {
  url?: string;
  coordinate?: [number, number];
  elementName?: string;
  fieldName?: string;
  text?: string;
  direction?: string;
  action?: string;
}

const URL_RE = /https?:\/\/[^\s<>"{}|\\^`[\])]+/i;
const SERVICES = /^(?:google|amazon|linkedin|facebook|twitter|github|youtube|netflix|spotify)$/;
const CLICK = String.raw`click(?:ing|ed)?\s+(?:on\s+)?(?:the\s+)?`;
const TYPE = 'typ(?:e|ing|ed)|enter(?:ing|ed)?';
const GO_TO = '(?:to|visit|open|go(?:ing)? to|navigated? to)';
const ignoringCase = (...sources: string[]) => sources.map((source) => new RegExp(source, 'i'));

const SITES = ignoringCase(
  String.raw`(?:${GO_TO}|(?:head|heading|browsed?) to)\s+(?:\*\*)?([a-z0-9][a-z0-9-]*(?:\.[a-z]{2,})+)`,
  String.raw`${GO_TO}\s+(?:\*\*)?([a-z]{2,}(?:\.(?:com|org|io|ai|co))?)`,
  String.raw`(?:open|launch)(?:ing|ed)?\s+(?:\*\*)?([a-z][a-z0-9]+(?:\.[a-z]{2,})+)`,
);
const COORDINATE_RE = /(?:\(|\bat\s+|coordinates?\s+)(\d+)[,\s]+(\d+)/i;

const ELEMENTS = ignoringCase(
  `${CLICK}["']([^"']+)["']`,
  String.raw`${CLICK}\*\*([^*]+)\*\*`,
  String.raw`${CLICK}["']?([a-z][a-z\s]{0,20})["']?\s+(?:button|link|icon|tab|menu|option)`,
  String.raw`${CLICK}(\w+)\s+(?:button|link|icon)`,
  String.raw`press(?:ing|ed)?\s+(?:the\s+)?["']?([^"'\n,]{2,25})`,
  String.raw`tap(?:ping|ped)?\s+(?:on\s+)?(?:the\s+)?["']?([^"'\n,]{2,25})`,
  String.raw`select(?:ing|ed)?\s+(?:the\s+)?["']?([^"'\n,]{2,30})`,
  String.raw`(?:on|the)\s+["']([^"']+)["']\s+(?:button|link|element)`,
);
const NO_ELEMENT = /^(?:the|an?|this|that|it|to|in|on|at|for|with)$/i;

const FIELDS = ignoringCase(
  String.raw`(?:${TYPE}|fill(?:ing|ed)?|input(?:ting)?)\s+(?:in(?:to)?\s+)?(?:the\s+)?["']?([^"'\n]{2,25})["']?\s*(?:field|input|box|area|textbox)`,
  String.raw`(?:${TYPE})\s+(?:in(?:to)?\s+)?(?:the\s+)?(\w+)\s+(?:field|input|box)`,
  String.raw`in\s+the\s+(\w+)\s+(?:field|input|box|area)`,
  String.raw`(?:the\s+)?(\w+)\s+(?:field|input|box)\s+(?:and|then|to)`,
);

const TEXTS = ignoringCase(
  String.raw`(?:${TYPE}|input(?:ting)?)\s+["']([^"']+)`,
  String.raw`(?:${TYPE}|input(?:ting)?)\s+\*\*([^*]+)\*\*`,
  String.raw`(?:${TYPE})\s+([^\n,]{3,40})(?:\s+(?:into|in|and)|$)`,
);
const SEARCHED_RE = /(?:search(?:ing)?(?:\s+for)?|looking\s+for|query(?:ing)?)\s+["']([^"']+)["']/i;
const DIRECTION_RE = /scroll(?:ing|ed)?\s+(?:(up|down|left|right)|to\s+(?:the\s+)?(top|bottom))/i;

const ACTIONS: [string, RegExp][] = [
  ['click', /\b(?:click(?:ing|ed)?|tap(?:ping|ped)?|press(?:ing|ed)?)\b/i],
  ['type', /\b(?:typ(?:e|ing|ed)|enter(?:ing|ed)?|input(?:ting)?|fill(?:ing|ed)?)\b/i],
  ['scroll', /\bscroll(?:ing|ed)?\b/i],
  ['screenshot', /\b(?:screenshot|capture|snap|snapshot)\b/i],
  [
    'navigate',
    /\b(?:navigat(?:e|ing|ed)|go(?:ing)?\s+to|visit(?:ing)?|open(?:ing)?|brows(?:e|ing))\b/i,
  ],
];

export function extractActionDetails(text: string): ActionDetails {
  const [, x, y] = COORDINATE_RE.exec(text) ?? [];
  const typed = firstOf(TEXTS, text, (found) => found.length > 2);
  const [, direction, edge] = DIRECTION_RE.exec(text) ?? [];
  const details: ActionDetails = {
    url: URL_RE.exec(text)?.[0] ?? siteIn(text),
    coordinate: x && y ? [Number(x), Number(y)] : undefined,
    elementName: firstOf(
      ELEMENTS,
      text,
      (found) => found.length > 1 && found.length < 35 && !NO_ELEMENT.test(found.trim()),
    ),
    fieldName: firstOf(FIELDS, text, () => true),
    text: SEARCHED_RE.exec(text)?.[1] ?? typed,
    direction: (direction ?? edge)?.toLowerCase(),
    action: ACTIONS.find(([, words]) => words.test(text))?.[0],
  };
  return Object.fromEntries(Object.entries(details).filter(([, value]) => value !== undefined));
}

function firstOf(patterns: RegExp[], text: string, isMeant: (found: string) => boolean) {
  for (const pattern of patterns) {
    const found = pattern.exec(text)?.[1];
    if (found && isMeant(found)) return found.trim();
  }
  return undefined;
}

function siteIn(text: string): string | undefined {
  const site = firstOf(
    SITES,
    text,
    (name) => name.includes('.') || SERVICES.test(name.toLowerCase()),
  )?.toLowerCase();
  return site && `https://${site.includes('.') ? site : `${site}.com`}`;
}
