import type { SafeSend } from '../../shell/channels';
import type { RunRegistry } from './run-registry';

const TICK_MS = 20;

/**
 * Types the router's reply into a conversation, as if the agent wrote it. Ends early when its run is
 * released, which is how it is stopped.
 */
export function streamRouterReply(
  { registry, send }: { registry: RunRegistry; send: SafeSend },
  conversationId: string,
  text: string,
): void {
  const runId = generateRouterRunId();
  let shown = 0;
  const tick = () => {
    if (!registry.conversationOf(runId)) return;
    shown = Math.min(text.length, shown + (shown < 80 ? 4 : shown < 300 ? 8 : 16));
    const type = shown < text.length ? 'progress' : 'result';
    const content = text.slice(0, shown);
    send('agent:message', {
      type,
      content,
      runId,
      sessionKey: conversationId,
      isRouterReply: true,
    });
    if (type === 'progress') setTimeout(tick, TICK_MS);
    else registry.release(runId);
  };
  registry.bind(runId, conversationId);
  tick();
}

function generateRouterRunId(): string {
  const random = Math.random().toString(36).slice(2, 6).padEnd(4, '0');
  return `router-${Date.now().toString(36)}-${random}`;
}
