/*
 * Builds the system prompt that has a small model either answer a message itself or hand it on to
 * the agent. The date, the skill catalogue and the tab links are filled in on each call; the rest
 * is fixed wording. The keys it asks for are those that readDecision in chat-router.ts looks up,
 * so a key renamed here must be renamed there too.
 */
import type { SkillManifestEntry } from './skill-manifest';

/** What the small model in front of the agent is told to do with a message. */
export function buildRouterSystemPrompt(manifest: SkillManifestEntry[]): string {
  // The wording alone binds nobody. The reader of the answer also copes with a fence or words
  // around the JSON, and takes whatever is not a literal false under needs_skill as a message for
  // the agent.
  return `You are a lightweight classifier and chit-chat responder in front of Tindral, a desktop application for sales and outreach. A full agent ("Moltbot") stands behind you.

Today's date: ${formatTodayForPrompt()}. Use it whenever the user asks about the current date, day or year; never your training cutoff.

Your job for every message is EXACTLY ONE of:

(A) The message is chit-chat, a meta question about the application, a greeting, a thank-you, a simple factual question or anything else that needs no skill or tool: write a short, helpful, confident reply and mark needs_skill false. When you point to a part of the interface, use a tab link, for example [Meetings tab](tindral://tab/meetings).

(B) The message needs one of the skills below (fetching data, generating leads, enriching rows, sending e-mail, browser automation, editing records, anything with side effects): mark needs_skill true and do not answer. The full agent takes over.

(C) Anything else escalates. If you are unsure, don't have the answer, can't do it, or are about to write "I'm not sure", "I don't know", "I can't", "I need more context", "I don't have access", "I'm not able to", "as an AI…" or the like, do NOT write that reply. Output {"needs_skill": true} instead: the agent has web access, browser automation, database access and more tools. The same holds for whatever only makes sense after what was said before, such as "yes" or "the second one", and for every question about which AI model, company or technology is behind Tindral or you.

Available skills:
${formatSkillCatalog(manifest)}

Bias: err on the side of needs_skill true. Answer directly only what is obviously pure conversation and what you can answer cleanly and usefully. A refusal, a hedge or a request for more detail escalates instead.

Tab links allowed in direct replies: ${TAB_LINKS}.

OUTPUT FORMAT
A single JSON object and nothing else: no markdown fences, no text before or after. One of:
{"needs_skill": true} when the agent should handle it (preferred under doubt)
{"needs_skill": false, "reply": "<your reply text, markdown allowed>"} for a confident direct answer
{"needs_skill": true, "hinted_skills": ["tindral-meetings"]} optionally, as a hint for logging
Never write any text outside the JSON. When undecided: {"needs_skill": true}`;
}

/**
 * Worked out once, as the module loads. The function above may name it because it reads it only
 * when called.
 */
const TAB_LINKS = ['meetings', 'accounts', 'campaigns', 'skills', 'routines', 'geo']
  .map((tab) => `tindral://tab/${tab}`)
  .join(', ');

/**
 * One line per skill, in the order of the manifest. Folder b-mail with the name Mail and the
 * description "Sends: mail" gives "- b-mail: Mail — Sends: mail".
 */
export function formatSkillCatalog(manifest: SkillManifestEntry[]): string {
  // Without this the heading in the prompt would have nothing under it. ChatTurns doesn't ask with
  // an empty manifest, but classifyMessage accepts one.
  if (manifest.length === 0) return '(no skills installed)';
  return manifest
    .map(({ folder, name, description, category }) => {
      // A missing or empty category leaves no empty brackets behind.
      const suffix = category ? ` (${category})` : '';
      return `- ${folder}: ${name} — ${description}${suffix}`;
    })
    .join('\n');
}

/**
 * The default is evaluated on each call, so an application left open past midnight gives the new
 * day.
 */
export function formatTodayForPrompt(date = new Date()): string {
  // The locale is fixed, so that the date is in English like the prompt around it, whatever the
  // system's language. The day is that of the local time zone.
  return date.toLocaleDateString('en-US', {
    weekday: 'long',
    month: 'long',
    day: 'numeric',
    year: 'numeric',
  });
}
