import { Banner } from '../../ui';
import { findUnrecognised, tidyFields } from '../data/variables';

/** Warns of what a reader would get with its braces. */
export function UnrecognisedFields({ text }: { text: string }) {
  const found = findUnrecognised(tidyFields(text));
  if (found.length === 0) return null;
  return (
    <Banner tone="warning">
      Not recognised, and sent as it stands: {found.join(', ')}. A variable is one word, all of it
      in one style.
    </Banner>
  );
}
