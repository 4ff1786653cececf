import { fieldsOf } from '../../../../bridge/shared/json';
import { UUID } from '../../../../bridge/shared/uuid';
import type { ToolCallRecord } from '../types';
import { program } from './tool-description';

/** What goes on by itself once it is started, whatever becomes of the reply. */
export type StartedWork =
  | { kind: 'campaign'; id: string }
  /** Its dataset is known once the call has answered. */
  | { kind: 'search'; id: string | undefined };

const CAMPAIGN = program('campaigns', 'start');
const SEARCH = program('leads', 'generate|find-more');
const ID = new RegExp(UUID, 'i');

export function workStartedBy(call: ToolCallRecord): StartedWork | undefined {
  const command = String(fieldsOf(call.input).command ?? '');
  if (call.failed) return undefined;
  if (SEARCH.test(command)) {
    const id = ID.exec(`${JSON.stringify(call.output)} ${command}`)?.[0];
    return { kind: 'search', id };
  }
  const id = CAMPAIGN.test(command) && /--id[\s=]+["']?([\w-]+)/.exec(command)?.[1];
  return id ? { kind: 'campaign', id } : undefined;
}
