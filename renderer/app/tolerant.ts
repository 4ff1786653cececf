import { z } from 'zod';

// How answers of the backend are read: what is missing or odd in one field must not cost the user the
// whole answer.

/** Reads answers by a schema. One in another form fails in words for people; the log has the others. */
export function reader<Output>(schema: z.ZodType<Output>) {
  return (answer: unknown): Output => {
    const { success, data, error } = schema.safeParse(answer);
    if (success) return data;
    console.error('Unreadable answer:', error.message);
    throw new Error('The answer could not be read. Please try again.');
  };
}

/** Text that may be missing. */
export const text = z
  .string()
  .nullish()
  .catch(null)
  .transform((value) => value ?? '');

/** Yes or no; no when it isn't told. */
export const flag = z.boolean().catch(false);

/** A number that may be missing. */
export const count = z.number().optional().catch(undefined);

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
