import {
  type Block,
  type ModelMessage,
  type ModelRequest,
  partsOf,
  textOf,
} from './model-messages';
import { goOnInBrowser, openBrowser } from './scripted-browser';
import { readFiles, showFile } from './scripted-files';
import { writeTo } from './scripted-outreach';
import { answerOverview, goOnWithRoutine } from './scripted-overview';
import { answerStage } from './scripted-pipelines';
import { readRun } from './scripted-runs';
import { afterTool, firstCall, firstOfRun, presentResults } from './scripted-skills';
import { answerSuggestion, triedAgain } from './scripted-suggestions';
import { longReply, markdownReply, NO_MODEL, titleFor, tryThese } from './scripted-texts';

/** Answers when no model is connected: enough to see every road, and honest about what it is. */
export function scriptedAnswer(request: ModelRequest, forRouter = false, origin = ''): Block[] {
  const { messages, system, max_tokens, tools } = request;
  const earlier = triedAgain(messages);
  if (earlier) return scriptedAnswer({ ...request, messages: earlier }, forRouter, origin);
  const last = messages.at(-1)!;
  const told = newWords(textOf(last.content));
  const words = told.startsWith('[SYSTEM] Resume') ? resumedWords(messages, told) : told;
  const isNew = !messages.some(({ content }) => textOf(content).includes(NO_MODEL));
  const say = (text: string): Block[] => [
    { type: 'text', text: isNew ? `> ${NO_MODEL}\n\n${text}` : text },
  ];

  if (max_tokens <= 30 && !system) return [{ type: 'text', text: titleOf(words) }];
  if (forRouter) {
    const reply = smallTalk(words);
    const [answer] = reply ? say(reply) : [];
    const decision = answer?.type === 'text' ? { needs_skill: false, reply: answer.text } : null;
    return [{ type: 'text', text: JSON.stringify(decision ?? { needs_skill: true }) }];
  }

  // What the application tells on its own, such as a project that was paused.
  if (words.startsWith('[SYSTEM]')) return say(presentResults(words) ?? 'All right.');
  const stage = answerStage(words);
  if (stage) return say(stage);
  const notes = textOf(system ?? '');
  const agreed = agreedWords(words, messages);
  const run = readRun(words);
  const first = () =>
    run
      ? firstOfRun(run)
      : tools?.length
        ? (readFiles(last) ??
          answerOverview(words) ??
          writeTo(agreed ?? words) ??
          openBrowser(words, origin) ??
          firstCall(agreed ?? words, messages))
        : undefined;
  const next =
    goOnInBrowser(messages) ??
    showFile(messages) ??
    goOnWithRoutine(messages) ??
    afterTool(messages) ??
    first();
  const found = told.startsWith('[SYSTEM] Resume') && datasetOf(next?.call, messages);
  if (found) return say(`That search has [its dataset](tindral://dataset/${found}) already.`);
  // Nobody would answer in a scheduled run.
  if (next?.changes && !run && !agreed && notes.includes(ASK_FIRST))
    return say(`${next.text} ${MAY_I}`);
  if (next) return [...say(next.text), ...(next.call ? [next.call] : [])];
  const suggested = answerSuggestion(words, messages);
  if (suggested) return say(suggested);
  if (/\bwhatsapp\b/i.test(words)) return say(whatsAppState(notes));
  if (/\bgeo\b/i.test(words)) return say(ABOUT_GEO);
  if (/\b(long (reply|answer|text|story)|essay|in depth)\b/i.test(words)) return say(longReply());
  if (/\b(markdown|table|code|example|compare|list)\b/i.test(words)) return say(markdownReply);
  return say(smallTalk(words) ?? `I can't work that out without a model. ${tryThese}`);
}

/** What the same search has made before. */
function datasetOf(call: Block | undefined, messages: ModelMessage[]): string | undefined {
  const command = call?.type === 'tool_use' && call.input.command;
  const before = messages.findLastIndex((message) =>
    partsOf(message).some(({ input }) => command && Object(input).command === command),
  );
  const answer = partsOf(messages[before + 1]).map(({ content = '' }) => textOf(content));
  return /"table_id":"([0-9a-f-]{36})"/.exec(answer.join())?.[1];
}

const ABOUT_GEO =
  'That will show how you come out in AI-powered search. Have a look at [GEO](tindral://tab/geo).';

/** What the agent's notes say when the user wants to be asked before anything is done. */
const ASK_FIRST = 'Ask Before Acting (STRICT)';
const MAY_I = 'Shall I go ahead?';

/** What the user has just agreed to, in the words in which they asked for it. */
function agreedWords(words: string, messages: ModelMessage[]): string | undefined {
  const [asked, question] = messages.slice(-3);
  const isAnswer = question && textOf(question.content).endsWith(MAY_I);
  return isAnswer && /^(yes|yep|sure|ok(ay)?|go ahead|do it|please do)\b/i.test(words)
    ? newWords(textOf(asked!.content))
    : undefined;
}

/** What the work that goes on was asked for. In the browser it need not last or fail once more. */
function resumedWords(messages: ModelMessage[], told: string): string {
  const quoted = /with these words: "(.+)"\./s.exec(told)?.[1];
  const latest = messages
    .filter(({ role }) => role === 'user')
    .map(({ content }) => newWords(textOf(content)))
    .findLast((text) => text && !text.startsWith('[SYSTEM]'));
  const asked = quoted ?? latest;
  return !asked || /\bbrowser\b/i.test(asked) ? 'Open your browser' : asked;
}

function whatsAppState(notes: string): string {
  return notes.includes('- Linked: true')
    ? 'Your WhatsApp is linked. It is a practice link: no message of mine reaches a phone.'
    : "Your WhatsApp isn't linked. You can link it under Settings → Connections.";
}

/** What the user wrote, without the earlier turns that the application may put in front of it. */
function newWords(text: string): string {
  return text.replace(/^\[Prior turns[\s\S]*?\n\n---\n\n/, '').trim();
}

function smallTalk(words: string): string | undefined {
  if (/^(hi|hey|hello|good (morning|afternoon|evening))\b.{0,20}$/i.test(words))
    return `Hello! ${tryThese}`;
  if (/^(thanks|thank you|thx|great|perfect)\b.{0,20}$/i.test(words)) return "You're welcome.";
  if (/^(who are you|what can you do)\b/i.test(words))
    return `I'm Tindral, your sales research assistant. ${tryThese}`;
  return undefined;
}

/** Two to six words that name the topic of the message that a prompt holds. */
function titleOf(prompt: string): string {
  const message = /User message:\s*"([\s\S]*)"\s*$/.exec(prompt)?.[1] ?? prompt;
  if (smallTalk(message)) return /^th/i.test(message) ? 'Thank You Message' : 'Casual Greeting';
  return titleFor(message);
}
