import { useState } from 'react';
import type { CampaignChannel } from '../data/records';

export interface Message {
  /** E-mail only. */
  subject: string;
  /** HTML for e-mail, plain text for LinkedIn. */
  body: string;
}

const EMPTY: Message = { subject: '', body: '' };

/** What is written for each channel. One's text would be wrong in the other, so each has its own. */
export function useMessageDraft(start: CampaignChannel, given: Partial<Message> = {}) {
  const [channel, setChannel] = useState(start);
  const [drafts, setDrafts] = useState({
    email: EMPTY,
    linkedin: EMPTY,
    [start]: { ...EMPTY, ...given },
  });
  return {
    channel,
    setChannel,
    ...drafts[channel],
    change: (changes: Partial<Message>) =>
      setDrafts((before) => ({ ...before, [channel]: { ...before[channel], ...changes } })),
  };
}
