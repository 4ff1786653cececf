/*
 * Picks a fixed set of replies from the wording of the agent's last message, without state or
 * calls elsewhere. An error status decides first, then a question at the end, then words of
 * failure; the rest gets replies that carry on. The tests are plain English substrings on
 * lowercased text.
 */
import type { ChatMessage } from '../../core';

export interface SuggestionPill {
  label: string;
  /** What is sent when the pill is chosen. */
  prompt: string;
}

const pills = (...pairs: [string, string][]): SuggestionPill[] =>
  pairs.map(([label, prompt]) => ({ label, prompt }));

const TO_AN_OFFER = pills(
  ['Yes, go ahead', 'Yes, please go ahead with that'],
  ['No thanks', "No, let's try a different approach"],
  ['Tell me more', 'Can you explain more before I decide?'],
);
const TO_A_CHOICE = pills(
  ['First option', "Let's go with the first option"],
  ['Your recommendation', 'Go with your recommendation'],
  ['Show options', 'Show me all the options available'],
);
const TO_A_QUESTION = pills(
  ['Yes', 'Yes'],
  ['No', 'No'],
  ['Explain more', 'Can you tell me more about this?'],
);
const TO_A_FAILURE = pills(
  ['Try again', 'Please try again'],
  ['Different approach', "Let's try a different approach"],
  ['Skip this', 'Skip this and move on'],
);
const TO_GO_ON = pills(
  ['Continue', 'Please continue'],
  ["What's next?", 'What do you suggest we do next?'],
  ['New task', "Let's work on something new"],
);

/** Likely answers to the last message, if that is the agent's. */
export function suggestionsFor(last: ChatMessage | undefined): readonly SuggestionPill[] {
  if (last?.type !== 'agent') return [];
  if (last.status === 'error') return TO_A_FAILURE;
  const text = last.content.trim().toLowerCase();
  const lastSentence = (text.split(/[.!]\s/).at(-1) ?? '').trim();
  const asks = (...words: string[]) => words.some((word) => lastSentence.includes(word));

  if (lastSentence.endsWith('?')) {
    if (asks('would you like', 'should i', 'do you want', 'shall i')) return TO_AN_OFFER;
    if (asks('which', 'what would', 'what do you')) return TO_A_CHOICE;
    return TO_A_QUESTION;
  }
  // Searches the whole text, not just the last sentence. At 500 characters or more, a mention of
  // an error no longer counts as failure.
  const isFailure = /error|failed|unable to/.test(text) && text.length < 500;
  return isFailure ? TO_A_FAILURE : TO_GO_ON;
}
