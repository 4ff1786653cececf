import { z } from 'zod';

// Pieces of the schemas that backend answers are read through: what is missing or odd in one field
// must not cost the user the whole answer.

/** Text that may be missing. */
export const text = z
  .string()
  .nullish()
  .catch(null)
  .transform((value) => value ?? '');

/** A list; what can't be read in it is left out. */
export const list = <Item>(item: z.ZodType<Item>) =>
  z.array(z.unknown()).transform((all) =>
    all.flatMap((one) => {
      const { success, data } = item.safeParse(one);
      return success ? [data] : [];
    }),
  );

/** A list that may be missing. */
export const optionalList = <Item>(item: z.ZodType<Item>) => list(item).catch([]);
