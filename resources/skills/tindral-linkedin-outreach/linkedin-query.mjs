import { backend, main, progress, required, wholeNumber } from '../_shared/cli.mjs';
import { refuseRaw } from '../_shared/plain-text.mjs';

const MAX_NOTE = 300;

/** `number` and `of` tell which of several people this is, `failed` how many before got nothing. */
const TAKES = ['url', 'message', 'number', 'of', 'failed'];

await main({
  'send-connection': {
    takes: TAKES,
    async run(options) {
      const { message = '' } = options;
      if (message.length > MAX_NOTE)
        throw new Error(`The note of an invitation takes ${MAX_NOTE} characters at most.`);
      const url = profileOf(options);
      return send('invitations', { url, message }, signalsFor(options, 'connection_request'));
    },
  },

  'send-message': {
    takes: TAKES,
    async run(options) {
      const body = { url: profileOf(options), message: required(options, 'message') };
      return send('messages', body, signalsFor(options, 'direct_message'));
    },
  },
});

function profileOf(options) {
  const url = required(options, 'url');
  if (!/^(https:\/\/)?([a-z]+\.)?linkedin\.com\/in\/[^/\s]+\/?$/i.test(url))
    throw new Error('--url must be the address of a LinkedIn profile.');
  return url;
}

async function send(what, body, { sent, refused }) {
  refuseRaw(body.message);
  try {
    const result = await backend('POST', `/linkedin/outreach/${what}`, body);
    return { result, signal: sent };
  } catch (error) {
    throw new Error([error.message, refused].filter(Boolean).join('\n'));
  }
}

/**
 * Several people are one piece of work, of which each is a step. What to tell of this one is made before
 * anything is sent.
 */
function signalsFor(options, action_type) {
  if (!options.of) return {};
  const total = wholeNumber(options, 'of', 1, 100);
  const number = wholeNumber(options, 'number', 1, total);
  const failed = options.failed === '0' ? 0 : wholeNumber(options, 'failed', 0, number - 1);
  const tell = (sent, status) =>
    progress('linkedin_progress', { sent, total, status, action_type });
  const sent = number - failed;
  const last = sent === total ? 'completed' : 'error';
  return {
    sent: tell(sent, number === total ? last : 'sending'),
    // Maybe nobody goes on from here: the reason may hold for the others, too.
    refused: tell(sent - 1, 'error'),
  };
}
