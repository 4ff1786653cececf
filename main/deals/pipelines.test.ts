/*
 * These tests drive the pipeline orchestrator from end to end, with only the outermost call
 * replaced by a fake. The first two run the built-in pipelines through the real agent executor and
 * record the prompts that reach the send function. The later ones build small pipelines from bare
 * stages and pass their own executor, to check timeout, jumps, cancelling and input mapping. Fake
 * timers are on for each test, so time moves only when a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PipelineDefinition, PipelineStage } from '../../bridge/deals';
import { createAgentExecutor } from './agent-executor';
import { BUILT_IN_PIPELINES } from './built-in-pipelines';
import { type AgentExecutor, PipelineOrchestrator } from './pipeline-orchestrator';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => void vi.useRealTimers());

/**
 * The real definitions and the real executor are joined here. Only `send` is supplied by the test,
 * so the prompts it receives are exactly what an agent would get.
 */
function withBuiltIns(send: (prompt: string) => Promise<unknown>) {
  const pipelines = new PipelineOrchestrator(createAgentExecutor(send));
  for (const pipeline of BUILT_IN_PIPELINES) pipelines.registerPipeline(pipeline);
  return pipelines;
}

test('research leads to outreach in three prompts, each with what the last one left', async () => {
  const prompts: string[] = [];
  // `void` drops the new length that push returns, so the send resolves to undefined. The outputs
  // in the expected prompts therefore come from the executor, not from this fake.
  const pipelines = withBuiltIns(async (prompt) => void prompts.push(prompt));
  const input = { targetCompany: 'acme.com', targetContact: 'jane@acme.com' };
  const result = await pipelines.executePipeline('research-to-outreach', input);
  expect(prompts).toEqual([
    '[PIPELINE:RESEARCH] Analyze this target and find relevant triggers, news, and context: {"company":"acme.com","contact":"jane@acme.com"}',
    '[PIPELINE:PERSONALIZE] Create personalized outreach based on this research: {"research":{"agentType":"research","status":"dispatched"},"company":"acme.com","contact":"jane@acme.com"}',
    '[PIPELINE:DELIVERABILITY] Check email deliverability and optimize timing for: {"email":{"agentType":"personalization","status":"dispatched"},"recipientDomain":"acme.com","recipientEmail":"jane@acme.com"}',
  ]);
  expect(result).toMatchObject({ success: true, stagesCompleted: 3, totalStages: 3 });
  // The run must keep its stage outputs away from the caller's object, which still has its own two
  // keys.
  expect(Object.keys(input)).toHaveLength(2);
});

test('a reply is classified once; the stand-in steps in only for a reported failure', async () => {
  const prompts: string[] = [];
  const answer = vi.fn(async (prompt: string) => void prompts.push(prompt.split(' ')[0]!));
  const run = () => withBuiltIns(answer).executePipeline('reply-handler', { replyContent: 'Hi' });
  expect(await run()).toMatchObject({ success: true, stagesCompleted: 3, totalStages: 4 });
  expect(prompts).toEqual(['[PIPELINE:CLASSIFY]', '[PIPELINE:RESPOND]', '[PIPELINE:TONE]']);

  answer.mockRejectedValue(new Error('Not connected'));
  // This clears the recorded calls but keeps the rejecting behaviour, so the count below covers
  // the second run alone.
  answer.mockClear();
  expect(await run()).toMatchObject({ success: false, stagesCompleted: 0, error: 'Not connected' });
  expect(answer).toHaveBeenCalledTimes(2);
});

/**
 * The agent gets the same name as the stage, so an executor can tell from its first argument which
 * stage is running.
 */
const stage = (id: string, more: Partial<PipelineStage> = {}): PipelineStage => ({
  id,
  name: id,
  agent: id,
  inputMapping: {},
  config: {},
  ...more,
});

const define = (...stages: PipelineStage[]): PipelineDefinition => ({
  id: 'p',
  name: 'p',
  description: '',
  trigger: { type: 'manual' },
  stages,
  enabled: true,
  createdAt: new Date(),
  runCount: 0,
});

/**
 * The promise is handed back without being awaited, so a test can move the clock while the run is
 * still going.
 */
function run(execute: AgentExecutor, ...stages: PipelineStage[]) {
  const pipelines = new PipelineOrchestrator(execute);
  pipelines.registerPipeline(define(...stages));
  return { pipelines, result: pipelines.executePipeline('p') };
}

test('a stage that takes too long ends the run, without a stand-in', async () => {
  // This promise never settles, so nothing but the timeout can end the stage.
  const execute = vi.fn<AgentExecutor>(() => new Promise(() => {}));
  const { pipelines, result } = run(execute, stage('a', { onFailure: 'b' }), stage('b'));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await result).toMatchObject({ success: false, error: 'Stage timeout' });
  expect(execute).toHaveBeenCalledOnce();
  // A finished run must leave neither a pending timer nor an entry among the running pipelines.
  expect([vi.getTimerCount(), pipelines.getRunningPipelines()]).toEqual([0, []]);
});

test('a jump to nowhere goes on with the next stage; a cancelled run ends before its next one', async () => {
  const seen: unknown[] = [];
  const { pipelines, result } = run(
    async (agent, input) => {
      seen.push([agent, input]);
      // The cancel comes while b is at work. Its result still counts, which makes two completed
      // stages, and c is never called.
      if (agent === 'b') pipelines.cancelPipeline(pipelines.getRunningPipelines()[0]!.runId);
      return { success: true, output: { found: { name: 'Ann' } } };
    },
    stage('a', { onSuccess: 'nowhere' }),
    stage('b', { inputMapping: { name: '$.a_output.found.name', none: '$.a_output.x.y' } }),
    stage('c'),
  );
  expect(await result).toMatchObject({ success: false, error: 'Cancelled', stagesCompleted: 2 });
  // A path that leads nowhere gives undefined and does not throw. `toEqual` treats an undefined
  // property like a missing one.
  expect(seen).toEqual([
    ['a', {}],
    ['b', { name: 'Ann', none: undefined }],
  ]);
});

test('what can’t run says why', async () => {
  const pipelines = withBuiltIns(vi.fn());
  expect(await pipelines.executePipeline('none')).toMatchObject({ error: 'Pipeline not found' });
  pipelines.registerPipeline({ ...define(stage('a')), enabled: false });
  expect(await pipelines.executePipeline('p')).toMatchObject({
    error: 'Pipeline is disabled',
    totalStages: 1,
  });
});
