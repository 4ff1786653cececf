import type { BridgeApi } from '../../../../bridge';
import type { Done } from '../../../../bridge/results';
import { messageOf } from '../../../../bridge/shared/message-of';
import { readRunningSkill, runningSkillText } from '../../../../bridge/shared/running-skill';
import { Observable } from '../../../app/observable';
import type { Conversations } from '../conversations';
import { interrupt, latestReply } from '../messages/messages';
import { runMessage } from '../messages/run-messages';
import { describeToolCall } from '../messages/tool-description';
import type { ConversationStorage } from '../storage/storage';
import type { Clock } from '../surroundings';
import type { Titles } from '../titles';
import type { Transcripts } from '../transcripts';
import type { AgentMessage, ChatMessage, ToolCallRecord, UserMessage } from '../types';
import { createProjectFromMessage, newProject, updateProjectFromMessage } from './create-project';
import { getLabel } from './job-label';
import { countOf, outcomeOf, STOPPED } from './job-outcome';
import type { Job, JobProgress } from './job-progress';
import {
  isOpen,
  isTriedAgain,
  type Project,
  type ProjectStatus,
  putAside,
  reopened,
  unfinished,
  withCall,
} from './project';
import {
  findUserRequest,
  isBeingWritten,
  isRequest,
  latestStatement,
  NEWS_LENGTH,
  requestBehind,
  requestInWords,
} from './statements';
import { nameProject } from './wording';

const LOOK_EVERY_MS = 1_000;
const SAVE_AFTER_MS = 2_000;
const MAX_PROJECTS = 100;

export type ProjectAction = 'pause' | 'resume' | 'retry' | 'stop' | 'dismiss' | 'delete';

/** How a run has ended. */
type RunEnd = 'result' | 'error' | 'stopped';

/** Text, a step with a tool, or the end. */
export interface RunNews {
  action?: { call: Pick<ToolCallRecord, 'tool' | 'timestamp' | 'failed'>; description: string };
  end?: RunEnd;
}

interface Deps {
  api: BridgeApi;
  storage: ConversationStorage;
  clock: Clock;
  conversations: Conversations;
  transcripts: Transcripts;
  jobs: JobProgress;
  titles: Titles;
}

/**
 * The agent's work, as far as it is more than talk: one project for each request of the user's that
 * leads to some. It follows the runs that answer the request and the jobs that go on after them.
 */
export class Projects {
  readonly all: Observable<readonly Project[]>;
  private readonly lastLooks = new Map<string, number>();
  private cancelSave: (() => void) | undefined;

  constructor(private readonly deps: Deps) {
    this.all = new Observable<readonly Project[]>(deps.storage.loadProjects());
  }

  /** Something came of a run. */
  followRun(conversationId: string, runId: string, { action, end }: RunNews): void {
    const now = this.deps.clock.now();
    const isText = !action && !end;
    if (isText && now - (this.lastLooks.get(runId) ?? 0) < LOOK_EVERY_MS) return;
    this.lastLooks.set(runId, now);
    if (end) this.lastLooks.delete(runId);

    const messages = this.deps.transcripts.of(conversationId).value;
    const run = runMessage(messages, runId);
    if (!run || run.isRouterReply || run.isProactive) return;
    const request = isRequest(run)
      ? this.inWords(conversationId, run)
      : requestBehind(messages, run);
    const project = request
      ? (this.find(conversationId, request) ?? this.begin(conversationId, request, run))
      : this.openIn(conversationId);
    if (!project || !(isOpen(project) || isTriedAgain(project, run))) return;
    this.put(this.withNews(reopened(project), run, action));
    if (end) this.endRun(conversationId, end);
  }

  /** A job is work by itself, whatever its run says. */
  followJob(conversationId: string, job: Job): void {
    const { progress } = job;
    const project =
      this.openIn(conversationId) ??
      (progress.ended ? undefined : this.beginJob(conversationId, job));
    if (!project) return;
    this.put({ ...reopened(project), currentAction: getLabel(job).label, progress: countOf(job) });
    const isRunning = this.deps.transcripts.of(conversationId).value.some(isBeingWritten);
    if (!progress.ended || isRunning || this.deps.jobs.isAtWork(conversationId)) return;
    const [status, action] = outcomeOf(job);
    this.finish(conversationId, status, action);
  }

  /** Nothing runs in a conversation any more, whether or not anybody said how it ended. */
  settle(conversationId: string): void {
    if (!this.deps.jobs.isAtWork(conversationId))
      this.finish(conversationId, 'needs_attention', FAILED);
  }

  /** The user has stopped what ran in a conversation. */
  stop(conversationId: string): void {
    this.finish(conversationId, 'failed', STOPPED);
  }

  /** The user has written in a conversation: what went wrong there calls them no more, but stays so. */
  attend(conversationId: string): void {
    for (const project of this.all.value) {
      if (project.conversationId === conversationId && project.status === 'needs_attention')
        this.put({ ...unfinished(project), status: 'failed' });
    }
  }

  /** The reply that is marked when the jobs of its conversation are stopped; nothing when there are none. */
  replyAtWork(conversationId: string): ChatMessage | undefined {
    const { jobs, transcripts } = this.deps;
    if (!jobs.isAtWork(conversationId)) return undefined;
    return latestReply(transcripts.of(conversationId).value, jobs.of(conversationId));
  }

  /** Does with a project what the user wants. When the agent refuses, the project stays as it was. */
  readonly act = async (id: string, action: ProjectAction): Promise<Done> => {
    const { api, transcripts } = this.deps;
    const project = this.all.value.find((one) => one.id === id);
    if (!project) return { success: false, error: 'This task is gone' };
    const tell = async (status: ProjectStatus, ask: BridgeApi['pauseProject']): Promise<Done> => {
      // First, so that the end of its run is taken for what it is.
      const currentAction = status === 'failed' ? STOPPED : project.currentAction;
      this.put({ ...unfinished(project), status, currentAction });
      const { conversationId } = project;
      // Before the agent says something of this, too. What was paused is marked already.
      const stopsWork = status !== 'running' && project.status !== 'paused';
      const reply = stopsWork ? this.replyAtWork(conversationId) : undefined;
      const request = await this.wordsOf(project);
      const answer = await ask(id, conversationId, request).catch((error): Done => {
        return { success: false, error: messageOf(error) };
      });
      if (!answer.success) this.put(project);
      else if (reply) transcripts.change(conversationId, (messages) => interrupt(messages, reply));
      return answer;
    };
    switch (action) {
      case 'pause':
        return tell('paused', api.pauseProject);
      case 'stop':
        return tell('failed', api.cancelProject);
      case 'resume':
      case 'retry':
        return tell('running', api.resumeProject);
      case 'dismiss':
        this.put(putAside(project));
        return { success: true };
      case 'delete':
        this.set(this.all.value.filter((one) => one !== project));
        return { success: true };
    }
  };

  /** What was done with tools for a request in a conversation. */
  readonly callsFor = async (
    conversationId: string,
    requestId: string,
  ): Promise<readonly ToolCallRecord[]> => {
    const isThere = (stored: string) => stored.includes(requestId);
    const read = await this.deps.transcripts.peek(conversationId, isThere);
    return callsFor(read(), requestId);
  };

  /** What a project is for, as the agent has heard it; its name where that is too long ago to be stored. */
  private async wordsOf({ conversationId, requestId, name }: Project): Promise<string> {
    const isThere = (stored: string) => stored.includes(requestId);
    const read = await this.deps.transcripts.peek(conversationId, isThere);
    return requestInWords(read(), requestId) || name;
  }

  /** Forgets the work of conversations that are gone. */
  keepOnly(isThere: (conversationId: string) => boolean): void {
    const kept = this.all.value.filter(({ conversationId }) => isThere(conversationId));
    if (kept.length < this.all.value.length) this.set(kept);
  }

  save(): void {
    if (!this.cancelSave) return;
    this.cancelSave();
    this.cancelSave = undefined;
    this.deps.storage.saveProjects(this.all.value);
  }

  private begin(
    conversationId: string,
    request: UserMessage,
    run: AgentMessage,
  ): Project | undefined {
    const { id, content, toolCalls = [] } = run;
    const details = { id, text: content.slice(-NEWS_LENGTH), toolCalls };
    const project = createProjectFromMessage(conversationId, request, details, this.now());
    return project && this.add(project, request);
  }

  private beginJob(conversationId: string, job: Job): Project | undefined {
    const asked = this.deps.transcripts.of(conversationId).value.findLast(isRequest);
    if (!asked) return undefined;
    const request = this.inWords(conversationId, asked);
    const known = this.find(conversationId, request);
    if (known) return known;
    const type = job.kind === 'lead' || job.kind === 'enrich' ? 'research' : 'campaign';
    const { label } = getLabel(job);
    const skill = readRunningSkill(request.content);
    const name = skill?.name ?? nameProject(request.content, label, type, []);
    const ids = { id: crypto.randomUUID(), conversationId, requestId: request.id };
    const beginning = { name, type, text: '', action: label, isAutomation: true } as const;
    return this.add(newProject(ids, beginning, this.now()), request);
  }

  /** A routine is asked for like a skill, by its name. */
  private inWords(conversationId: string, request: ChatMessage): UserMessage {
    if (request.type === 'user') return request;
    const { name = '' } = this.deps.conversations.find(conversationId) ?? {};
    const { id, timestamp } = request;
    return { id, timestamp, type: 'user', content: runningSkillText({ name, prompt: '' }) };
  }

  private add(begun: Project, request: UserMessage): Project {
    const messages = this.deps.transcripts.of(begun.conversationId).value;
    const project = {
      ...callsFor(messages, request.id).reduce(
        (project, call) => withCall(project, call, describeToolCall(call, '')),
        begun,
      ),
      request: findUserRequest(messages, request),
    };
    this.set([...this.all.value, project].slice(-MAX_PROJECTS));
    this.save();
    if (request.content.length >= 10 && !readRunningSkill(request.content)) {
      void this.giveTitle(project.id, request.content);
    }
    return project;
  }

  private async giveTitle(id: string, text: string): Promise<void> {
    const name = await this.deps.titles.of(text);
    const project = this.all.value.find((one) => one.id === id);
    if (name && project) this.put({ ...project, name });
  }

  private withNews(project: Project, run: AgentMessage, action: RunNews['action']): Project {
    if (action) {
      const { call, description } = action;
      return withCall({ ...project, currentAction: description }, call, description);
    }
    const text = latestStatement(run);
    return text ? updateProjectFromMessage(project, text, this.now()) : project;
  }

  private endRun(conversationId: string, end: RunEnd): void {
    if (end === 'error') this.finish(conversationId, 'needs_attention', FAILED);
    else if (end === 'stopped') this.stop(conversationId);
    // What it has started may go on, and ends the project then.
    else if (!this.deps.jobs.isAtWork(conversationId))
      this.finish(conversationId, 'completed', 'Completed');
  }

  private finish(conversationId: string, status: ProjectStatus, currentAction: string): void {
    const completedAt = this.now();
    for (const project of this.all.value) {
      if (project.conversationId !== conversationId || !isOpen(project)) continue;
      this.put({ ...project, status, currentAction, completedAt });
    }
  }

  private find(conversationId: string, request: UserMessage): Project | undefined {
    return this.all.value.findLast(
      (project) => project.conversationId === conversationId && project.requestId === request.id,
    );
  }

  private openIn(conversationId: string): Project | undefined {
    return this.all.value.findLast(
      (project) => project.conversationId === conversationId && isOpen(project),
    );
  }

  private put(project: Project): void {
    const known = this.all.value.find(({ id }) => id === project.id);
    if (!known || known === project) return;
    const next = { ...project, updatedAt: this.now() };
    this.set(this.all.value.map((other) => (other === known ? next : other)));
    // After a crash, only what is known to be under way is told as cut off.
    if (isOpen(next) && !isOpen(known)) this.save();
  }

  private set(projects: readonly Project[]): void {
    this.cancelSave ??= this.deps.clock.after(SAVE_AFTER_MS, () => this.save());
    this.all.set(projects);
  }

  private now(): Date {
    return new Date(this.deps.clock.now());
  }
}

const FAILED = 'Failed - needs attention';

/** What was done for a request, up to the next one. */
function callsFor(messages: readonly ChatMessage[], requestId: string): ToolCallRecord[] {
  const request = messages.findIndex(({ id }) => id === requestId);
  // It may be too long ago to be stored.
  if (request < 0) return [];
  const since = messages.slice(request);
  const next = since.findIndex((message) => isRequest(message) && message.id !== requestId);
  return since
    .slice(0, next < 0 ? undefined : next)
    .flatMap((message) => (message.type === 'agent' && message.toolCalls) || []);
}
