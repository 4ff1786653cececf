// What a message would show with its signs, though its writer meant something else by them. People
// write dashes, stars, hashes and brackets by hand as well: only what can't be meant so is named.

const PLAIN = 'Messages are plain text: leave the signs of Markdown out.';
const PLACEHOLDER = 'Write what belongs there, or leave it out.';

const MARKED = [
  // [Sign up](https://example.com), but not [Call](9:30)
  [
    /\[[^\]\n]+\]\((?:[a-z]+:\S|#\)|\{\{|[\w-]+\.[a-z]{2})[^)\s]*\)?/i,
    'Messages are plain text: write a link as its address.',
  ],
  // **bold**, but not 2 ** 3 ** 4, nor the stars of footnotes
  [/(?<![^\s("'„“])\*\*(?=[^\s*])[^*\n]*[^\s*]\*\*(?![\w*])/, PLAIN],
  // ## Heading, but not ## Sale ##
  [/^#{2,6} .*[^#\s]\s*$/m, PLAIN],
  // [Your Name], [Calendar link], but not [Link] https://example.com
  [
    /\[(?:(?:[\p{L}'’]+ ){0,3}\p{L}*name|insert [^\]\n]+|[^\]\n]+ einfügen|(?:(?:calendar|calendly|booking|meeting) )?link)\](?!:?\s*<?(?:https?:|www\.))/iu,
    PLACEHOLDER,
  ],
  // [date], but not [Date]: Friday, nor [Datum] 12.3.
  [/\[(?:date|day|time|datum|uhrzeit)\](?!:| *\d)/i, PLACEHOLDER],
  // [Your Company]; in small letters it may be a remark within a quotation
  [
    /\[(?:(?:Your|Ihre?|Deine?) (?:[\p{L}-]+ ){0,2}(?:Title|Position|Role|Company|Phone|Number|E-?[Mm]ail|Address|Website|Link|Signature|Information|Firma|Unternehmen|Telefonnummer|Adresse)|Company|Firma|Unternehmen)\]/u,
    PLACEHOLDER,
  ],
];

/** For a text in which nothing is filled in any more: fails for merge fields as well. */
export function refuseRaw(text) {
  const [field] = /\{\{[^{}\n]*\}*|\{\w+\}/.exec(text) ?? [];
  if (field)
    throw new Error(
      `"${field}" would be sent as it stands. Write the words themselves, without merge fields.`,
    );
  refuseMarked(text);
}

/** Fails for Markdown and for placeholders that nobody has filled. */
export function refuseMarked(text) {
  for (const [pattern, advice] of MARKED) {
    const [found] = pattern.exec(text) ?? [];
    if (found) throw new Error(`"${found.trim()}" would be sent as it stands. ${advice}`);
  }
}
