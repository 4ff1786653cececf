/**
 * The agent was taught to drive a browser through an extension. Here it has a window of its own,
 * so advice about installing or clicking an extension is put right before the user reads it.
 */
export function filterExtensionReferences(text: string): string {
  const lower = text.toLowerCase();
  const isTalk = EXTENSION_TALK.some(
    ([word, pattern]) => lower.includes(word) && pattern.test(text),
  );
  if (!isTalk) return text.trim();
  return REWRITES.reduce((said, [pattern, better]) => said.replace(pattern, better), text).trim();
}

/** With each pattern a word that it can't do without: looking for that first is far quicker. */
const EXTENSION_TALK: readonly [string, RegExp][] = [
  ['relay', /browser relay/i],
  ['extension', /(?:tindral|moltbot|chrome|browser) extension|extension icon/i],
  ['installed', /extension.*?installed/i],
  ['extension', /install.*?extension/i],
  ['attach', /attach(?:ed)? (?:the )?tab/i],
  ['the only way', /the only way.*?(?:browser|extension|relay)/i],
  ['icon', /look for the.*?icon/i],
  ['toolbar', /click the.*?icon.*?toolbar/i],
  ['installed', /do you have the.*?installed/i],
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
    /(?:you(?:'ll| will) )?need to install.*?extension.*?$/gim,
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
