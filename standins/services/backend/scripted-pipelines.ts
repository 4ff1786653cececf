/**
 * Gives a fixed reply to a stage of a pipeline, chosen by the tag at the very start of the
 * message. "[PIPELINE:TONE] …" gets the sentence under TONE, and a tag that has no entry gets a
 * general one.
 */
const ANSWERS: Record<string, string> = {
  RESEARCH: 'I have nothing to research with, so I note the target as it was given.',
  PERSONALIZE:
    'A first line about the trigger, one about the benefit, one question: that is the shape. The words need a model.',
  DELIVERABILITY: 'I can’t check any mailbox. A weekday morning is a safe time to send.',
  CLASSIFY: 'I can’t tell what the reply means. Please read it yourself.',
  RESPOND:
    'Thank the sender, answer their question, suggest one next step. The words need a model.',
  TONE: 'I left the draft as it is.',
  PREP: 'Who comes, what was agreed last time, what you want from this meeting: bring these three.',
  FOLLOWUP: 'Send thanks on the same day, with what was agreed and by when.',
  CONTEXT: 'I know of this deal only what stands in the message.',
};

/** What to say to a stage of the application's own pipelines, which nobody waits to read. */
export function answerStage(words: string): string | undefined {
  const tag = /^\[PIPELINE:(\w+)\]/.exec(words)?.[1];
  // Without a tag the result is undefined, and scriptedAnswer goes on to treat the message as an
  // ordinary request.
  return tag && (ANSWERS[tag] ?? 'I can’t do this without a model.');
}
