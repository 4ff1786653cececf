/*
 * Makes up an explanation for each search criterion of a lead row. The verdicts depend only on the
 * row's number and the criterion's position, so asking again gives the same ones.
 */
import type { LeadTables } from './lead-tables';

type Found = NonNullable<ReturnType<LeadTables['findRow']>>;

const VERDICTS = [
  ['yes', 'The profile says so in as many words.'],
  ['yes', 'Two sources agree on this.'],
  ['no', 'The company page tells of something else.'],
  ['unclear', 'Nothing that was found speaks for it or against it.'],
] as const;

/** Why a row came into its table, made up: what was wished for first always holds. */
export function reasoning({ table, row, number }: Found) {
  const sources = table.columns
    .map(({ id }) => row.cells[id])
    .filter((value): value is string => typeof value === 'string' && value.startsWith('https://'));
  return table.criteria.map((criterion_text, index) => {
    // Row 3 with the third criterion (index 2) gives (3 + 2) % 4 = 1, the second verdict.
    const [satisfied, why] = VERDICTS[index === 0 ? 0 : (number + index) % VERDICTS.length]!;
    return {
      id: String(index + 1),
      satisfied,
      criterion_text,
      reasoning_text: `${why} (Made up by the local services.)`,
      data_sources: satisfied === 'unclear' ? [] : sources.slice(0, 1 + (index % 2)),
    };
  });
}
