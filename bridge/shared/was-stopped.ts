import type { AgentMessageEvent } from '../agent';
import { fieldsOf } from './json';

/** Whether this is the last word of a run that was stopped. */
export function wasStopped({ type, data }: Pick<AgentMessageEvent, 'type' | 'data'>): boolean {
  return type === 'result' && fieldsOf(data).aborted === true;
}
