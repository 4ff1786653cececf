import { Notification } from 'electron';
import type { SafeSend } from '../../shell/channels';
import { traceLog } from '../../shell/debug-log';
import type { HeartbeatSkippedEvent } from '../gateway/gateway-frames';

/** They tell the application which routine spoke, and mean nothing to the user. */
const TAGS_RE = /\[(?:SCHEDULED|MANUAL_RUN):[^\]]*\]\s*/g;
const MAX_NOTICE_LENGTH = 150;

/** Brings the user what a routine had to say: nobody asked just now, so the system tells them. */
export function deliverRoutinePreviews(
  client: NodeJS.EventEmitter,
  send: SafeSend,
  notify = showNotification,
): void {
  client.on('heartbeat-skipped', (event: HeartbeatSkippedEvent) => {
    const { preview, reason, jobId, jobName, ts = Date.now() } = event;
    traceLog(
      `[IPC] Heartbeat skipped: reason=${reason} jobId=${jobId} jobName=${jobName} preview=${preview.slice(0, 80)}`,
    );
    const content = preview.replace(TAGS_RE, '').trim();
    if (!content) return;
    send('agent:message', {
      type: 'result',
      content,
      runId: `heartbeat-${ts}`,
      isProactive: true,
    });
    const isLong = content.length > MAX_NOTICE_LENGTH;
    const body = isLong ? `${content.slice(0, MAX_NOTICE_LENGTH - 3)}...` : content;
    notify(jobName || 'Scheduled Check-in', body);
  });
}

function showNotification(title: string, body: string): void {
  if (Notification.isSupported()) new Notification({ title, body, silent: false }).show();
}
