import { outcomeOf } from '../shell/outcome';
import type { AgentExecutor } from './pipeline-orchestrator';

/** Kind of agent → the tag of its prompt, and the task. */
const TASKS = new Map([
  ['research', ['RESEARCH', 'Analyze this target and find relevant triggers, news, and context']],
  ['personalization', ['PERSONALIZE', 'Create personalized outreach based on this research']],
  ['deliverability', ['DELIVERABILITY', 'Check email deliverability and optimize timing for']],
  ['reply_classifier', ['CLASSIFY', 'Classify this email reply and determine intent']],
  ['response_generator', ['RESPOND', 'Generate a response to this classified message']],
  ['tone_checker', ['TONE', 'Review and adjust the tone of this draft']],
  ['meeting_prep', ['PREP', 'Prepare a briefing document for this upcoming meeting']],
  ['follow_up_drafter', ['FOLLOWUP', 'Draft follow-up actions after this meeting']],
  ['context_summarizer', ['CONTEXT', 'Summarize the deal context and history']],
]);

export function promptFor(agentType: string, input: Record<string, unknown>): string {
  const [tag = agentType.toUpperCase(), task] = TASKS.get(agentType) ?? [];
  return `[PIPELINE:${tag}] ${task ? `${task}: ` : ''}${JSON.stringify(input)}`;
}

/**
 * Has stages done by the agent, in its own session. A stage counts as done once the agent has it: what
 * it answers stays in that session, where the next stage's prompt finds it.
 */
export function createAgentExecutor(send: (prompt: string) => Promise<unknown>): AgentExecutor {
  return (agentType, input) =>
    outcomeOf(async () => {
      await send(promptFor(agentType, input));
      return { output: { agentType, status: 'dispatched' } };
    });
}
