/*
 * Runs registered pipelines by giving each stage's input to an executor and collecting the outputs
 * in one shared data record. executePipeline sets up a run, runStages moves from stage to stage,
 * and runStage builds the input, applies the time limit and turns thrown errors into results. The
 * map of running contexts is both the list of active runs and the means to cancel them: a run that
 * is no longer in it stops before its next stage.
 */
import type { PipelineDefinition, PipelineRunResult, PipelineStage } from '../../bridge/deals';
import { messageOf } from '../../bridge/shared/message-of';
import { within } from '../../bridge/shared/within';
import { newId } from './values';

const DEFAULT_STAGE_MS = 60_000;

/**
 * A failure reported this way may be followed by the stage's onFailure; a rejected promise ends
 * the run.
 */
export type AgentResult = { success: true; output: unknown } | { success: false; error: string };

/** Has an agent of the given kind work on a stage's input. */
export type AgentExecutor = (
  agentType: string,
  input: Record<string, unknown>,
  config: Record<string, unknown>,
) => Promise<AgentResult>;

interface PipelineRunContext {
  pipelineId: string;
  runId: string;
  startTime: Date;
  currentStageId: string;
  /** The caller's input, and what the stages have added to it. */
  data: Record<string, unknown>;
  /**
   * Counts successful stage runs. A stage reached twice counts twice, and skipped ones don't
   * count, so a successful run need not equal the pipeline's length.
   */
  stagesCompleted: number;
}

/** Runs staged work: each stage may use what the earlier ones have found. */
export class PipelineOrchestrator {
  private readonly pipelines = new Map<string, PipelineDefinition>();
  private readonly runningContexts = new Map<string, PipelineRunContext>();

  constructor(private readonly execute: AgentExecutor) {}

  registerPipeline(definition: PipelineDefinition): void {
    // The definition is kept, not copied, and runs update its counters. Registering the same id
    // again replaces it.
    this.pipelines.set(definition.id, definition);
    console.log(`[PipelineOrchestrator] Registered pipeline: ${definition.name}`);
  }

  getPipeline = (id: string) => this.pipelines.get(id);
  getAllPipelines = () => [...this.pipelines.values()];
  getRunningPipelines = () => [...this.runningContexts.values()];

  setPipelineEnabled(id: string, enabled: boolean): boolean {
    const pipeline = this.pipelines.get(id);
    if (pipeline) pipeline.enabled = enabled;
    return pipeline !== undefined;
  }

  /** Ends the run before its next stage. */
  cancelPipeline = (runId: string): boolean => this.runningContexts.delete(runId);

  cancelAll = (): void => this.runningContexts.clear();

  /** Every failure is told in the result. */
  async executePipeline(
    pipelineId: string,
    initialInput: Record<string, unknown> = {},
  ): Promise<PipelineRunResult> {
    const pipeline = this.pipelines.get(pipelineId);
    // An unknown and a disabled pipeline are answered before a run exists, so runId is empty and
    // neither runCount nor lastRunAt changes.
    if (!pipeline?.enabled) {
      return {
        pipelineId,
        runId: '',
        success: false,
        duration: 0,
        stagesCompleted: 0,
        totalStages: pipeline?.stages.length ?? 0,
        finalOutput: undefined,
        error: pipeline ? 'Pipeline is disabled' : 'Pipeline not found',
      };
    }
    // The input is copied, so the stages' outputs are not added to the caller's own object. The
    // copy is shallow: nested objects are still shared.
    const context: PipelineRunContext = {
      pipelineId,
      runId: newId('run'),
      startTime: new Date(),
      currentStageId: '',
      data: { ...initialInput },
      stagesCompleted: 0,
    };
    const { runId, startTime, data } = context;
    this.runningContexts.set(runId, context);
    console.log(`[PipelineOrchestrator] Starting pipeline: ${pipeline.name} (${runId})`);
    const error = await this.runStages(pipeline.stages, context);
    // Also needed after a failure, or the run would be listed as running for good. runStage
    // catches what a stage throws, so the code gets here.
    this.runningContexts.delete(runId);

    pipeline.lastRunAt = new Date();
    // Failed and cancelled runs count too.
    pipeline.runCount++;
    const { stagesCompleted } = context;
    const totalStages = pipeline.stages.length;
    const duration = pipeline.lastRunAt.getTime() - startTime.getTime();
    console.log(
      `[PipelineOrchestrator] Pipeline ${pipeline.name} ${error ? 'failed' : 'completed'} in ${duration}ms (${stagesCompleted}/${totalStages} stages)`,
    );
    // finalOutput is that of the last stage that succeeded, even when a later one failed and
    // success is false.
    return {
      pipelineId,
      runId,
      success: !error,
      duration,
      stagesCompleted,
      totalStages,
      finalOutput: data.lastOutput,
      ...(error && { error }),
    };
  }

  /** Gives what ended the run early, if anything did. */
  private async runStages(
    stages: PipelineStage[],
    context: PipelineRunContext,
  ): Promise<string | undefined> {
    // Without an id nothing matches, so an absent onSuccess or onFailure gives undefined.
    const find = (id?: string) => stages.find((stage) => stage.id === id);
    // The body picks the next stage. An onSuccess that points backwards makes a loop, which goes
    // on until a stage fails or the run is cancelled.
    for (let stage = stages[0]; stage; ) {
      // Checked between stages only: a stage already at work is awaited, and a cancellation during
      // the last one no longer changes the result.
      if (!this.runningContexts.has(context.runId)) return 'Cancelled';
      context.currentStageId = stage.id;
      const result = await this.runStage(stage, context.data);
      if (result.success) {
        // For a stage 'research' the key is 'research_output', the name later mappings use to
        // reach it. A repeated stage overwrites its earlier output.
        context.data[`${stage.id}_output`] = result.output;
        context.data.lastOutput = result.output;
        context.stagesCompleted++;
        // Without a valid onSuccess the next in the list follows, and past the end the loop stops.
        // With stages a, b and c, an onSuccess of 'c' on a skips b.
        stage = find(stage.onSuccess) ?? stages[stages.indexOf(stage) + 1];
      } else {
        console.error(`[PipelineOrchestrator] Stage ${stage.name} failed: ${result.error}`);
        stage = result.isFinal ? undefined : find(stage.onFailure);
        if (!stage) return result.error;
      }
    }
    return undefined;
  }

  /** A stage that breaks down or takes too long ends the run; only a reported failure has a stand-in. */
  private async runStage(
    { agent, config, inputMapping, timeout }: PipelineStage,
    data: Record<string, unknown>,
  ): Promise<AgentResult & { isFinal?: true }> {
    try {
      // Inside the try, so a mapping that can't be resolved is told like any other breakdown.
      const input = buildStageInput(inputMapping, data);
      const work = this.execute(agent, input, config);
      // A timeout of 0 counts as unset and gets the 60 seconds. The executor is given no signal,
      // so its work may go on after the wait has ended.
      return await within(work, timeout || DEFAULT_STAGE_MS, 'Stage timeout');
    } catch (error) {
      return { success: false, error: messageOf(error), isFinal: true };
    }
  }
}

function buildStageInput(mapping: Record<string, string>, data: Record<string, unknown>) {
  // '$.research_output.name' is followed step by step into the data. A source without '$.' is one
  // literal key, dots included. What isn't found arrives as undefined; it doesn't stop the stage.
  return Object.fromEntries(
    Object.entries(mapping).map(([key, source]) => [
      key,
      source.startsWith('$.') ? follow(source.slice(2).split('.'), data) : data[source],
    ]),
  );
}

function follow(path: string[], from: unknown): unknown {
  // A missing or null step makes the rest undefined instead of throwing. Digits reach into arrays,
  // as in '$.list.0'.
  return path.reduce<unknown>(
    (value, step) => (value as Record<string, unknown> | null | undefined)?.[step],
    from,
  );
}
