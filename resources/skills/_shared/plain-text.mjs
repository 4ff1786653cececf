// What a message would show with its signs, though its writer meant something else by them. People
// write dashes, stars, hashes and brackets by hand as well: only what can't be meant so is named.

const PLAIN = 'Messages are plain text: leave the signs of Markdown and HTML out.';
const PLACEHOLDER =
  'Write what belongs there, or leave it out. If it is a remark, put it in round brackets.';

const MARKED = [
  // [Sign up](https://example.com), but not [Call](9:30)
  [
    /\[[^\]\n]+\]\((?:[a-z]+:\S|#\)|\{\{|[\w-]+\.[a-z]{2})[^)\s]*\)?/i,
    'Messages are plain text: write a link as its address.',
  ],
  // **bold**, ***both***, but not 2 ** 3 ** 4, nor the stars of footnotes
  [/(?<![^\s("'„“])\*{2,3}(?=[^\s*])[^*\n]*[^\s*]\*{2,3}(?![\w*])/, PLAIN],
  // __bold__, but not Name: ______
  [/(?<![\p{L}\d_])__(?=[^\s_])[^\n]*?[^\s_]__(?![\p{L}\d_])/u, PLAIN],
  // ## Heading, but not ## Sale ##
  [/^#{2,6} .*[^#\s]\s*$/m, PLAIN],
  // The line below a table's head, and the one above code
  [/^ *\|?(?: *:?-{3,}:? *\|)+|^ *```.*/m, PLAIN],
  // <Your Name>, << Name >>
  [/<(?:< )?\p{Lu}[\p{L}'’-]*(?: [\p{L}'’-]+)*(?: >)?>/u, PLACEHOLDER],
  // $[amount], %FIRST_NAME%, but not the %CE%B1 of an address
  [/[$€£]\[\p{L}[^\][\n]*\]|%[A-Z]+(?:_[A-Z]+)+%/u, PLACEHOLDER],
  // <b>, </p>, but not <ada@example.com>
  [/<\/?[a-z][a-z\d]*(?:\s[^<>]*)?\/?>/, PLAIN],
  // [City] with a capital, wherever it is a part of a sentence. A tag or a label begins its line and has
  // words behind it: [Update] New prices, [Firma] Müller GmbH. A number or an address may follow anywhere.
  [
    /\[(?!(?:Enter|(?!X\])\p{Lu}{1,3})\])\p{Lu}[^\][\n\d]*\](?![(=]|:? *<?(?:\d|https?:|www\.))(?:(?<!^[-*•\d. ]*(?:\p{L}+: *|\[[^\][\n]*\] *)*)|(?!:? +[\p{L}[]))/mu,
    PLACEHOLDER,
  ],
  // What is one also in small letters, or where a tag could stand: [day], [Company] is growing
  [
    /\[(?:[^\]\n]*(?:[Nn]ame|NAME|[Nn]om)|[Ii]nsert [^\]\n]+|[^\]\n]+ einfügen|(?:Your )?Company|(?:Firma|Unternehmen)(?!\] \p{Lu})|(?:\p{Ll}+ )*link|date|day|time)\](?!=|:? *<?(?:\d|https?:|www\.))/u,
    PLACEHOLDER,
  ],
];

/** For a text in which nothing is filled in any more: fails for merge fields as well. */
export function refuseRaw(text) {
  const [field] = /\{\{[^{}\n]*\}*|\{\w[\w ]*\}/.exec(text) ?? [];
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
