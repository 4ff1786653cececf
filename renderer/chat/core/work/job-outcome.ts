/*
 * Puts a job into the terms of a project: the count to show while it runs, then the status and
 * closing words once it has ended. Both functions are pure and leave it to the caller to apply
 * what they return.
 */
import type { Job } from './job-progress';
import type { Project, ProjectStatus } from './project';

export const STOPPED = 'Stopped';

/** How far a job is, in the terms of a project. */
export function countOf({ kind, progress }: Job): Project['progress'] {
  switch (kind) {
    case 'lead':
      return { current: progress.completion, total: 100 };
    case 'enrich':
      return { current: progress.enriched, total: progress.total };
    default:
      return { current: progress.sent, total: progress.total };
  }
}

/** What an ended job makes of its project. */
export function outcomeOf({ kind, progress }: Job): [ProjectStatus, string] {
  const what = {
    lead: 'Lead search',
    enrich: 'Enrichment',
    linkedin: 'Outreach',
    campaigns: 'Campaign',
  }[kind];
  switch (progress.ended) {
    case 'finished':
      return ['completed', `${what} completed`];
    case 'stopped':
      return ['failed', STOPPED];
    case 'limit':
      return ['needs_attention', `${what} takes long — partial results`];
    case 'stalled':
      return ['needs_attention', `${what} stalled — partial results`];
    // A job whose `ended` is not set lands here too, so ask only once it has ended.
    default:
      return ['needs_attention', `${what} failed — needs attention`];
  }
}
