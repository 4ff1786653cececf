/*
 * Turns whatever was thrown or reported into words for the user. An error is first reduced to a
 * text, which is looked up among the app's own failures and then among patterns for foreign texts;
 * `wordsFor` does this for the other functions and answers undefined when neither knows the text.
 * The exported functions differ in what they do then: put a general apology in its place, or let
 * the text through as it is. Apart from these, `needsBrowserHelp` looks for browser trouble in
 * what the agent says and shares nothing with the lookup.
 */
import { BackendRefusal } from '../../bridge/shared/backend-refusal';
import { type Failure, failureIn } from '../../bridge/shared/failures';
import { messageOf } from '../../bridge/shared/message-of';

interface FriendlyError {
  title: string;
  message: string;
  suggestion: string;
}

/**
 * This and the constants down to `TOO_SLOW` have names because more than one entry points to them,
 * mostly a failure of our own and a pattern below. A change of wording here shows in all those
 * cases.
 */
const NO_REPLY: FriendlyError = {
  title: 'No Reply',
  message: 'Tindral finished without a reply.',
  suggestion: 'Ask again, perhaps in other words.',
};

const BREATHER: FriendlyError = {
  title: 'Taking a Breather',
  message: "Tindral's a bit overwhelmed right now — too many brilliant requests at once!",
  suggestion: "Give it a minute and try again. We'll be right back.",
};

const SIGNED_OUT: FriendlyError = {
  title: 'Session Expired',
  message: 'Looks like your session timed out.',
  suggestion: "Quick sign-in and you're back in action.",
};

const COFFEE_BREAK: FriendlyError = {
  title: 'Houston, We Have a Problem',
  message: 'Our system decided to take a coffee break.',
  suggestion: "Hang tight — we're brewing it back up. Try again in a few minutes!",
};

const LOST_CONNECTION: FriendlyError = {
  title: 'Lost Connection',
  message: 'Tindral lost its connection for a sec.',
  suggestion: 'Check your internet and give it another go.',
};

/**
 * Two failures of the gateway share this, and no pattern leads to it.
 */
const NOT_STARTED: FriendlyError = {
  title: "Agent Didn't Start",
  message: "Tindral's agent could not be started.",
  suggestion: "Try again. If that doesn't help, restart the app.",
};

const WARMING_UP: FriendlyError = {
  title: 'Warming Up',
  message: 'Tindral is still waking up.',
  suggestion: 'Give it a moment — almost ready.',
};

const TOO_SLOW: FriendlyError = {
  title: 'Took Too Long',
  message: 'This took too long, so Tindral stopped waiting.',
  suggestion: 'Try again, perhaps with a smaller step.',
};

/**
 * The `Record` over `Failure` makes the type checker demand an entry for each failure that is
 * added. `answerLost` bears the title of `LOST_CONNECTION` but not its advice: the request may
 * have been carried out, so a plain "try again" could do it twice.
 */
const OWN_FAILURES: Record<Failure, FriendlyError> = {
  agentInterrupted: {
    title: 'Interrupted',
    message: 'Tindral was interrupted before it had finished.',
    suggestion: 'Ask it to continue, and it goes on from there.',
  },
  agentMute: NO_REPLY,
  agentStuck: BREATHER,
  filesNotSaved: {
    title: 'Files Not Saved',
    message: 'Failed to save attachments.',
    suggestion: 'Please try again.',
  },
  backendAway: COFFEE_BREAK,
  noSignIn: SIGNED_OUT,
  signInLapsed: SIGNED_OUT,
  noConnection: LOST_CONNECTION,
  answerLost: {
    title: 'Lost Connection',
    message:
      'The connection broke before the answer came, so it may have been done all the same. Look before you try again.',
    suggestion: '',
  },
  noAnswer: LOST_CONNECTION,
  strangersAnswer: LOST_CONNECTION,
  tookTooLong: TOO_SLOW,
  gatewayDown: WARMING_UP,
  gatewayAway: WARMING_UP,
  gatewaySilent: WARMING_UP,
  gatewayPortTaken: {
    title: 'Connection Taken',
    message: "Another program holds the connection that Tindral's agent needs.",
    suggestion: 'Close that program or restart this computer, then try again.',
  },
  gatewayNotStarted: NOT_STARTED,
  gatewayCrashed: NOT_STARTED,
};

/**
 * For texts from outside: the first pattern that one matches decides what the user reads. What our own
 * proxy answers is among them, for it comes back inside the words of whoever asked it.
 */
const ERROR_PATTERNS: readonly [RegExp, FriendlyError][] = [
  [
    /ENOSPC|no space left/i,
    {
      title: 'Disk Full',
      message: "This computer's disk is full, so Tindral can't work.",
      suggestion: 'Free some space and try again.',
    },
  ],
  [/ended without sending any chunks/i, NO_REPLY],
  [
    /invalid_proxy_secret|missing_authorization.*proxy/i,
    {
      title: 'Quick Restart Needed',
      message: 'Tindral needs a quick refresh to reconnect.',
      suggestion: 'Try restarting the app — this usually fixes it.',
    },
  ],
  [
    /authentication_error|invalid x-api-key/i,
    {
      title: 'Key Refused',
      message: "Anthropic doesn't accept your API key.",
      suggestion: 'Replace it or switch it off in Settings → General → API Keys.',
    },
  ],
  [
    /credit balance is too low/i,
    {
      title: 'No Credit Left',
      message: "The credit for Tindral's model is used up.",
      suggestion:
        'If you use your own key, add credit at Anthropic or switch the key off in Settings → General → API Keys. Otherwise try again later.',
    },
  ],
  [/all models failed.*(rate_limit|cooldown)/i, BREATHER],
  [
    /all models failed.*\(\d+\)/i,
    {
      title: 'Connection Hiccup',
      message: "Couldn't reach Tindral's brain for a moment there.",
      suggestion: 'Try again in a few seconds — usually sorts itself out.',
    },
  ],
  [
    /rate.?limit|too many requests|429/i,
    {
      title: 'Whoa, Slow Down!',
      message: "You're moving faster than we can keep up!",
      suggestion: 'Give it a moment and try again.',
    },
  ],
  [
    /overloaded|529|capacity/i,
    {
      title: 'Bit of a Traffic Jam',
      message: "Tindral's popular today — servers are running hot.",
      suggestion: 'Hang tight, try again in a moment.',
    },
  ],
  [/unauthorized|401|token.*expired|session.*expired|not authenticated/i, SIGNED_OUT],
  [/backend.?unavailable/i, COFFEE_BREAK],
  [
    /network|^connection error|econnrefused|etimedout|enotfound|fetch failed|socket hang up|not valid json|unexpected token/i,
    LOST_CONNECTION,
  ],
  [/gateway.*not.*(running|connected|answer)|gateway.*unavailable/i, WARMING_UP],
  [
    /no credentials|no api key|credentials not found/i,
    {
      title: 'Sign In Needed',
      message: 'Tindral needs to know who you are first.',
      suggestion: "Hit sign in and we'll get going.",
    },
  ],
  [/took too long|timed out|request timeout/i, TOO_SLOW],
  [
    /context.*length|token.*limit|too long/i,
    {
      title: 'Conversation Got Too Long',
      message: 'This chat has gotten epic — but a bit too epic for Tindral to hold in memory.',
      suggestion: 'Start a fresh conversation to keep things snappy.',
    },
  ],
  [
    /500|502|503|504|internal.*error|server.*error/i,
    {
      title: 'Something Broke',
      message: 'Tindral hit a bump on the server side.',
      suggestion: "Try again in a few — we're on it.",
    },
  ],
];

/**
 * Stands in for the whole error only in `getFriendlyErrorMessage`. `errorText` borrows just its
 * message, and only if there is no text of the error's own to show.
 */
const FALLBACK: FriendlyError = {
  title: 'Oops',
  message: 'Something unexpected happened.',
  suggestion: 'Try again — if it keeps up, a quick app restart usually does the trick.',
};

export function getFriendlyErrorMessage(error: unknown): FriendlyError {
  return wordsFor(error) ?? FALLBACK;
}

/** One line for the user in place of a technical text. */
export function formatFriendlyError(technicalError: unknown): string {
  const { message, suggestion } = getFriendlyErrorMessage(technicalError);
  // A suggestion may be empty, as with `answerLost`; trimming takes away the space that would then
  // end the line.
  return `${message} ${suggestion}`.trim();
}

/** What to tell of a failure: sentences meant for people as they are, technical texts in friendly words. */
export function errorText(error: unknown, fallback = FALLBACK.message): string {
  // A text that `wordsFor` doesn't know counts as written for people and is shown unchanged. The
  // caller's `fallback` is used only when that text is empty, never in place of friendly words.
  return isTechnicalError(error) ? formatFriendlyError(error) : messageOf(error ?? '') || fallback;
}

/** The same without a suggestion, where what to do stands beside it. */
export function briefErrorText(error: unknown): string {
  return wordsFor(error)?.message ?? messageOf(error);
}

/** Only for texts known to be errors: "Found 500 companies" looks technical too. */
export function isTechnicalError(error: unknown): boolean {
  return wordsFor(error) !== undefined;
}

function wordsFor(error: unknown): FriendlyError | undefined {
  // A refusal without words has only its status to go by, so the number itself becomes the text:
  // 401 reads as "Session Expired", 503 as "Something Broke". A status that no pattern holds, such
  // as 404, yields undefined.
  const isMute = error instanceof BackendRefusal && error.isWithoutWords();
  const text = isMute ? String(error.status) : messageOf(error);
  const own = failureIn(text);
  // Our own failures go first, so a pattern that happens to fit the same text can't override their
  // more exact words.
  return own ? OWN_FAILURES[own] : findPattern(text);
}

/** A name in a sentence; what follows a colon is a reason, or a value in JSON. */
const QUOTED = /(:\s*)?["“][^"“”]*["”]/g;

/** Only the beginning counts: searching a whole page that a server sent would hold up the window. */
function findPattern(text: string): FriendlyError | undefined {
  // Quoted names are emptied, lest they be taken for the error: `"Error 500 Ltd" is gone` becomes
  // `"" is gone` and matches nothing. After a colon the quoted part stays, so
  // `{"type":"rate_limit"}` becomes `{"":"rate_limit"}` and is still recognised.
  const beginning = text
    .slice(0, 2_000)
    .replace(QUOTED, (quoted, colon) => (colon ? quoted : '""'));
  // The order of the table matters: "All models failed (2): rate_limit" fits three patterns and
  // gets `BREATHER`, the earliest. The patterns must stay without the `g` flag, with which `test`
  // would remember its place between calls.
  return ERROR_PATTERNS.find(([pattern]) => pattern.test(beginning))?.[1];
}

const FAILURE_WORDS = /failed|error|couldn't|unable|stuck|not responding|timed out|dropped/;

/** Whether the agent reports trouble with its browser. */
export function needsBrowserHelp(text: string): boolean {
  // `FAILURE_WORDS` is in lower case and heeds the case, so the text has to be lowered first. "The
  // extension dropped out" needs both a failure word and a subject; "drops" is no failure word and
  // counts only beside "browser"; the relay's full name is enough alone.
  const said = text.toLowerCase();
  return (
    (FAILURE_WORDS.test(said) && /browser|extension|relay/.test(said)) ||
    (said.includes('browser') && said.includes('drops')) ||
    said.includes('tindral browser relay')
  );
}
