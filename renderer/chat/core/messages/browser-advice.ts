/**
 * The agent was taught to drive a browser through an extension. Here it has a window of its own, so a
 * user who is told to install, click or attach one reads better advice. What is said about other
 * people's extensions is left alone, and so is code.
 */
export function filterExtensionReferences(text: string): string {
  // A growing reply is only looked through where it has grown.
  const isGrown = text.slice(0, harmless.length) === harmless;
  if (!CLUE.test(isGrown ? text.slice(Math.max(0, harmless.length - 10)) : text)) {
    harmless = text;
    return text.trim();
  }
  let isAdvice = false;
  const rewrite = (sentence: string) => {
    if (sentence.length > LONGEST_ADVICE) return sentence;
    // What follows such advice belongs to it: "Let me know when the tab is attached."
    isAdvice =
      (SUBJECT.test(sentence) &&
        !SOMEBODY_ELSES.test(sentence) &&
        ADVICE.some((pattern) => pattern.test(sentence))) ||
      (isAdvice && !NAMED.test(sentence));
    return isAdvice
      ? REWRITES.reduce((said, [pattern, better]) => said.replace(pattern, better), sentence)
      : sentence;
  };
  return text
    .split(CODE)
    .map((part, index) => (index % 2 ? part : part.replace(SENTENCE, rewrite)))
    .join('')
    .trim();
}

const CLUE = /extension|relay|attach|icon/i;
/** The last text without a clue. */
let harmless = '';

const CODE = /(```[\s\S]*?(?:```|$)|`[^`\n]*`)/;
const SENTENCE = /[^\n]+?(?:(?<![.!?])[.!?]+(?=\s)|(?=\n)|$)/g;
/** Also keeps the patterns from running away on a text without an end. */
const LONGEST_ADVICE = 500;
/** A sentence that names an extension speaks for itself. */
const NAMED = /extension/i;

/** What any such advice is about: most sentences need no closer look. */
const SUBJECT = /extension|relay|icon|\btab\b/i;
/** A maker or a quoted name follows. */
const SOMEBODY_ELSES =
  /(?:[Ee]xtension|[Rr]elay)(?: icon)? (?:(?:from|by|of|for|called|named) (?!Chrome|Google|Moltbot|Tindral)[A-Z]|(?:called |named )?["“*])/;
const ADVICE: readonly RegExp[] = [
  // The agent's own, by name.
  /(?:the|my|our|moltbot|tindral) browser relay|(?:tindral|moltbot) extension/i,
  // An order to the reader, about an extension that is nobody else's.
  /(?:^[^a-z]*|please |you(?:'ll| will| can| should| must)? (?:need to |have to )?|then |just |first,? )(?:install|click|enable|attach|look for|pin|open)\b(?: on)? (?:the |a |our )?(?:(?:chrome|browser) )?(?:extension|tab\b|icon)/i,
  /(?:^[^a-z]*|please |then )(?:click|look for)(?: on)? the .*?icon.*? toolbar/i,
  /do you have the (?:(?:chrome|browser) )?extension installed/i,
  /the only way.*? (?:is|to use) the (?:(?:chrome|browser) )?extension/i,
];

/** Each works on what the one before has left. */
const REWRITES: readonly [RegExp, string][] = [
  [/(?:moltbot |tindral )?browser relay(?:\s+extension)?/gi, 'Tindral browser'],
  [/(?:moltbot|tindral) extension/gi, 'Tindral browser'],
  [/browser extension/gi, 'Tindral browser'],
  [/chrome extension/gi, 'Tindral browser'],
  [/the extension/gi, 'the browser'],
  [
    /look for the (?:moltbot |tindral )?(?:extension |browser relay )?icon/gi,
    'use the browser window that opened',
  ],
  [
    /click (?:on )?the (?:moltbot |tindral )?(?:extension |browser relay )?icon/gi,
    'use the browser window',
  ],
  [/extension icon/gi, 'browser window'],
  [
    /(?:the )?(?:only|best) way(?:\s+to do this)?\s+is\s+(?:to\s+)?(?:use\s+)?(?:the\s+)?(?:browser relay|extension)/gi,
    'You can do this in the browser window that opened',
  ],
  [/this is the only way/gi, 'Please use the browser window'],
  [
    /do you have the (?:browser relay |extension )?(?:extension )?installed\?.*$/gim,
    'Please log in using the browser window that opened.',
  ],
  [/if not,?\s*i can help you (?:set that up|install it) first\.?/gi, ''],
  [
    /(?:you(?:'ll| will) )?need to install (?:(?:the|a|our) )?(?:tindral |moltbot |chrome |browser )*extension.*?$/gim,
    'Please use the browser window that opened.',
  ],
  [/once you've done that.*attached\.?/gi, "Let me know when you're logged in."],
  [/let me know when the tab is attached/gi, "let me know when you're done"],
  [/attach(?:ed)? (?:the )?tab/gi, 'use the browser'],
  [/say "attached"/gi, 'say "done"'],
  [/say \*\*"attached"\*\*/gi, 'say **"done"**'],
  [/in your (?:browser )?toolbar/gi, 'in the Tindral browser window'],
  [/chrome toolbar/gi, 'browser window'],
];
