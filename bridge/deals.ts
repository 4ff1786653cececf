import { listener, request, sig } from './define';

export const alive = {
  processEvent: request('alive:process-event', sig<(event: unknown) => unknown>()),
  getContext: request('alive:get-context', sig<() => unknown>()),
  getDealContext: request('alive:get-deal-context', sig<(query: string) => unknown>()),
  logOutcome: request(
    'alive:log-outcome',
    sig<(data: { actionType: string; outcome: string; context?: unknown }) => unknown>(),
  ),
  updatePlaybook: request('alive:update-playbook', sig<() => unknown>()),
  getPlaybook: request('alive:get-playbook', sig<() => unknown>()),
  isInitialized: request('alive:is-initialized', sig<() => boolean>()),
  runPipeline: request(
    'alive:run-pipeline',
    sig<(pipelineId: string, input: unknown) => unknown>(),
  ),
  getPipelines: request('alive:get-pipelines', sig<() => unknown[]>()),
  onNotification: listener('alive:notification', sig<(notification: unknown) => void>()),
  onActivity: listener('alive:activity', sig<(activity: unknown) => void>()),
  onDigest: listener('alive:digest', sig<(digest: unknown) => void>()),
};
