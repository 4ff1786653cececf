export interface Criterion {
  id: number;
  text: string;
}

/** The criteria of a search, and the one that is being reworded. */
export interface Criteria {
  list: readonly Criterion[];
  edited: Criterion | null;
}

export function startCriteria(texts: readonly string[]): Criteria {
  return { list: texts.map((text, id) => ({ id, text })), edited: null };
}

/** Puts the new words in place; a criterion without any is dropped. */
export function saveEdit({ list, edited }: Criteria): Criteria {
  const text = edited?.text.trim();
  return {
    list: list.flatMap((one) => {
      if (one.id !== edited?.id) return [one];
      return text ? [{ ...one, text }] : [];
    }),
    edited: null,
  };
}

export function edit(criteria: Criteria, id: number): Criteria {
  const { list } = saveEdit(criteria);
  return { list, edited: list.find((one) => one.id === id) ?? null };
}

export function remove(criteria: Criteria, id: number): Criteria {
  const { list } = saveEdit(criteria);
  return { list: list.filter((one) => one.id !== id), edited: null };
}
