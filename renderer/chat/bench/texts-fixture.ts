/**
 * One section of mixed Markdown, with heading, list, link and table, repeated to make texts of a
 * wanted length.
 */
const SECTION = `## Company

**Nordpay** builds payment software in *London* and has [140 people](https://example.com/team).

- Raised money in March, and is hiring for \`sales\`
- Uses two enrichment tools
- Opened an office in Berlin

| Name | Title | City |
|---|---|---|
| Anna Berg | Head of Sales | London |
| Tom Ashworth | Sales Director | Leeds |

They are rebuilding outbound from scratch this quarter, which makes this a good time to write.
The person to ask for is the new head of sales, who used to lead the same team elsewhere.

`;

/**
 * Rounding up leaves enough to cut to the exact length. A shorter text is always the beginning of
 * a longer one.
 */
export const textOf = (length: number) =>
  SECTION.repeat(Math.ceil(length / SECTION.length)).slice(0, length);
