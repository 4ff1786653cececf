import { conversationOf, type Routine } from '../../bridge/routines';
import { AgentText } from '../agent/turns/agent-text';
import type { SafeSend } from '../shell/channels';
import { showNotification } from '../shell/notifications';
import { withoutTags } from './prompt';

const MAX_NOTICE_LENGTH = 150;

/** Where jobs speak that the gateway has from elsewhere, such as the agent's own reminders. */
const OTHER_CHECK_INS = {
  id: '7d1f6a3e-52c8-4b0e-9a64-c1d20e8f5b97',
  name: 'Scheduled check-ins',
};

function conversationFor(routine: Routine | undefined) {
  return routine ? { id: conversationOf(routine.id), name: routine.name } : OTHER_CHECK_INS;
}

export interface Output {
  routine: Routine | undefined;
  runId: string;
  /** What the agent said, or why it could not. */
  text: string;
  isError?: boolean;
  jobName?: string;
}

/** Brings the user what a routine had to say: nobody asked just now, so the system tells them. */
export function deliverOutput(
  { routine, runId, text, isError = false, jobName }: Output,
  send: SafeSend,
  notify = showNotification,
): void {
  const conversation = conversationFor(routine);
  const { id: conversationId } = conversation;
  const content = new AgentText(conversationId).read(withoutTags(text), true).text.trim();
  if (!content) return;
  send('cron:conversation', conversation);
  const type = isError ? 'error' : 'result';
  send('agent:message', { type, content, runId, sessionKey: conversationId, isProactive: true });
  notify({
    title: routine?.name || jobName || 'Scheduled Check-in',
    body: isError ? 'This could not be finished. Open it to see why.' : shorten(content),
    trigger: isError ? 'error' : 'complete',
    onClick: () => send('cron:show-conversation', { id: conversationId }),
  });
}

function shorten(text: string): string {
  return text.length > MAX_NOTICE_LENGTH ? `${text.slice(0, MAX_NOTICE_LENGTH - 3)}...` : text;
}
