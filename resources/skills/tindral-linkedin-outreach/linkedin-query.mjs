import { backend, main, progress, required, wholeNumber } from '../_shared/cli.mjs';

const MAX_NOTE = 300;

/** `number` and `of` tell which of several people this is. */
const TAKES = ['url', 'message', 'number', 'of'];

await main({
  'send-connection': {
    takes: TAKES,
    async run(options) {
      const { message = '' } = options;
      if (message.length > MAX_NOTE)
        throw new Error(`The note of an invitation takes ${MAX_NOTE} characters at most.`);
      const url = profileOf(options);
      const signal = signalFor(options, 'connection_request');
      const result = await backend('POST', '/linkedin/outreach/invitations', { url, message });
      return { result, signal };
    },
  },

  'send-message': {
    takes: TAKES,
    async run(options) {
      const body = { url: profileOf(options), message: required(options, 'message') };
      const signal = signalFor(options, 'direct_message');
      const result = await backend('POST', '/linkedin/outreach/messages', body);
      return { result, signal };
    },
  },
});

function profileOf(options) {
  const url = required(options, 'url');
  if (!/^(https:\/\/)?([a-z]+\.)?linkedin\.com\/in\/[^/\s]+\/?$/i.test(url))
    throw new Error('--url must be the address of a LinkedIn profile.');
  return url;
}

/** Several people are one piece of work, of which each is a step. Made before anything is sent. */
function signalFor(options, action_type) {
  if (!options.of) return undefined;
  const total = wholeNumber(options, 'of', 1, 100);
  const sent = wholeNumber(options, 'number', 1, total);
  const status = sent === total ? 'completed' : 'sending';
  return progress('linkedin_progress', { sent, total, status, action_type });
}
