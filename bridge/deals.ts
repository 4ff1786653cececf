import { listener, request, sig } from './define';
import type { Done, Outcome } from './results';

export type Urgency = 'critical' | 'high' | 'medium' | 'low';

/** What an event says about whose it is. Any of them may be missing. */
export interface EventIdentifiers {
  accountDomain?: string;
  contactEmail?: string;
  companyName?: string;
  /** The deal's and the contact's id in an outside CRM. */
  dealId?: string;
  contactId?: string;
}

/** One fact about the user's selling work: a reply came, a deal moved, a company got funding. */
export interface GtmEvent extends EventIdentifiers {
  id: string;
  type: string;
  /** Who tells it. */
  source: string;
  timestamp: Date;
  /** What there is to say about this type of event. */
  payload: Record<string, unknown>;
  urgency: Urgency;
  /** The deal session that holds it, once it is recorded. */
  sessionId?: string;
}

/** An event as it is handed in; without an urgency it gets the one of its type. */
export type NewEvent = Omit<GtmEvent, 'timestamp' | 'urgency' | 'sessionId'> & {
  timestamp: Date | string;
  urgency?: Urgency;
};

/** Which deal is meant; the first that is given decides. */
export interface DealSessionQuery {
  sessionId?: string;
  dealId?: string;
  email?: string;
  domain?: string;
  companyName?: string;
}

/** In which circumstances something was done. Further fields are kept as they come. */
export interface OutcomeContext {
  persona?: string;
  industry?: string;
  companySize?: string;
  subjectLine?: string;
  emailAngle?: string;
  /** Now when missing. */
  sendTime?: Date | string;
  [field: string]: unknown;
}

export interface AliveNotification {
  type: 'toast';
  headline: string;
  detail: string;
  urgency: Urgency;
  actionUrl?: string;
}

export interface AliveActivity {
  type: string;
  headline: string;
  detail: string;
  timestamp: Date;
  sessionId?: string;
}

/** One thing to tell the user, and the ways it takes. */
export interface RoutedOutput {
  id: string;
  event: GtmEvent;
  headline: string;
  detail: string;
  actionUrl?: string;
  channel: 'immediate_push' | 'immediate_ui' | 'digest' | 'silent_log';
  destinations: (
    | 'push_notification'
    | 'ui_toast'
    | 'slack'
    | 'activity_feed'
    | 'email_digest'
    | 'crm_log'
  )[];
  timestamp: Date;
  delivered: boolean;
  deliveredAt?: Date;
}

export interface AliveDigest {
  items: RoutedOutput[];
  composedAt: Date;
}

export interface PipelineStage {
  id: string;
  name: string;
  /** The kind of agent that works on it. */
  agent: string;
  /** Input key → key of the run's data, or "$." and a path into it. */
  inputMapping: Record<string, string>;
  config: Record<string, unknown>;
  /** The stage that follows, when it isn't the next one. */
  onSuccess?: string;
  /** The stage that steps in; without it a failure ends the run. */
  onFailure?: string;
  timeout?: number;
}

export interface PipelineDefinition {
  id: string;
  name: string;
  description: string;
  /** What the pipeline is meant for. Nothing starts one by itself. */
  trigger:
    | { type: 'manual' }
    | { type: 'event'; eventType: string }
    | { type: 'calendar'; minutesBefore: number };
  stages: PipelineStage[];
  enabled: boolean;
  createdAt: Date;
  runCount: number;
  lastRunAt?: Date;
}

export interface PipelineRunResult {
  pipelineId: string;
  /** Empty for a run that was refused. */
  runId: string;
  success: boolean;
  duration: number;
  stagesCompleted: number;
  totalStages: number;
  finalOutput: unknown;
  error?: string;
}

export const alive = {
  processEvent: request('alive:process-event', sig<(event: NewEvent) => Done>()),
  /** What an agent should know of the whole, as Markdown. */
  getContext: request('alive:get-context', sig<() => Outcome<{ context: string }>>()),
  /** The same of one deal; empty when there is none. */
  getDealContext: request(
    'alive:get-deal-context',
    sig<(query: DealSessionQuery) => Outcome<{ context: string }>>(),
  ),
  logOutcome: request(
    'alive:log-outcome',
    sig<(data: { actionType: string; outcome: string; context: OutcomeContext }) => Done>(),
  ),
  updatePlaybook: request('alive:update-playbook', sig<() => Done>()),
  getPlaybook: request('alive:get-playbook', sig<() => Outcome<{ playbook: string }>>()),
  isInitialized: request('alive:is-initialized', sig<() => boolean>()),
  /** Succeeds also for a run that failed: its result tells. */
  runPipeline: request(
    'alive:run-pipeline',
    sig<
      (pipelineId: string, input: Record<string, unknown>) => Outcome<{ result: PipelineRunResult }>
    >(),
  ),
  getPipelines: request('alive:get-pipelines', sig<() => PipelineDefinition[]>()),
  onNotification: listener('alive:notification', sig<(notification: AliveNotification) => void>()),
  onActivity: listener('alive:activity', sig<(activity: AliveActivity) => void>()),
  onDigest: listener('alive:digest', sig<(digest: AliveDigest) => void>()),
};
