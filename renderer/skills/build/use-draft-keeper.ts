import { useCallback, useEffect, useState } from 'react';
import { DraftKeeper, type Writing } from './draft-keeper';

/** Keeps a form's draft while it is open, and offers the one that an earlier form left. */
export function useDraftKeeper(key: string, { fields, isDirty, templateId }: Writing) {
  const [keeper] = useState(() => new DraftKeeper(key, fields));
  const [offer, setOffer] = useState(keeper.offer);
  useEffect(
    () => keeper.follow({ fields, isDirty, templateId }),
    [keeper, fields, isDirty, templateId],
  );
  return {
    offer,
    accept: () => {
      keeper.accept();
      setOffer(undefined);
    },
    discard: () => {
      keeper.discard();
      setOffer(undefined);
    },
    forget: useCallback(() => keeper.forget(), [keeper]),
  };
}
