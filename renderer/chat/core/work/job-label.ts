/*
 * Turns the progress of a job into one line of text and a state to show with it. `getLabel` first
 * deals with the two ends that read the same for every kind, then passes the progress to the
 * function for its kind. Those functions share an order: a proper finish, then any other end as
 * `partial`, and the running texts last, since they hold only while `ended` is not set.
 */
import { counted } from '../../../app/words';
import type { Job } from './job-progress';

interface JobLabel {
  label: string;
  /** How the job stands. A `partial` end is one that the user should know of. */
  state: 'running' | 'done' | 'partial';
}

/** What a job has done so far, in one line. */
export function getLabel(job: Job): JobLabel {
  const { ended } = job.progress;
  if (ended === 'stopped') return { label: 'Stopped', state: 'partial' };
  if (ended === 'disconnected') {
    return { label: 'Connection lost — this may still go on', state: 'partial' };
  }
  // There is no default, so strict type checking reports a new kind of job that has no case here.
  switch (job.kind) {
    case 'lead':
      return leadLabel(job.progress);
    case 'enrich':
      return enrichLabel(job.progress);
    case 'linkedin':
      return linkedInLabel(job.progress);
    case 'campaigns':
      return campaignsLabel(job.progress);
  }
}

/**
 * Picks the progress of one kind out of the union, so each function sees just the fields of its
 * own job.
 */
type Progress<Kind extends Job['kind']> = Extract<Job, { kind: Kind }>['progress'];

function leadLabel({ found, analyzed, status, ended }: Progress<'lead'>): JobLabel {
  // A search that finished with `completed_no_results` goes on to the next check. With 0 found it
  // then reads "No leads found" and is `partial`, so the user is told to try something else.
  if (ended === 'finished' && status !== 'completed_no_results') {
    return { label: `Done: ${counted(found, 'lead')} found`, state: 'done' };
  }
  if (ended) {
    const label =
      found > 0
        ? `Partial results: ${counted(found, 'lead')} found`
        : 'No leads found — try broader criteria';
    return { label, state: 'partial' };
  }
  // Either count will do: with 0 found and 12 analyzed it already reads "Searching: 0 found · 12
  // analyzed".
  const isUnderWay = found > 0 || analyzed > 0;
  const label = isUnderWay
    ? `Searching: ${found} found · ${analyzed} analyzed`
    : 'Starting lead search...';
  return { label, state: 'running' };
}

function enrichLabel({ enriched, total, columnName, ended }: Progress<'enrich'>): JobLabel {
  if (ended === 'finished') {
    return { label: `Done: ${counted(enriched, 'row')} enriched`, state: 'done' };
  }
  // Has to stand before the general check for an end, which would call it "Done" although rows are
  // still being filled.
  if (ended === 'limit') {
    const label = `${enriched} of ${total} rows enriched, the rest is still being filled`;
    return { label, state: 'partial' };
  }
  if (ended) return { label: `Done: ${enriched} of ${total} rows enriched`, state: 'partial' };
  // A total of 0 is taken as not yet begun, which keeps "0 of 0 rows" from being shown.
  const label =
    total === 0 ? 'Starting enrichment…' : `Enriching ${columnName}: ${enriched} of ${total} rows`;
  return { label, state: 'running' };
}

function linkedInLabel({ sent, total, actionType, ended }: Progress<'linkedin'>): JobLabel {
  // An action type that is absent or not listed gives "outreach", as in "Sending LinkedIn
  // outreach: 2 of 10".
  const noun =
    { connection_request: 'connection requests', direct_message: 'messages' }[actionType ?? ''] ??
    'outreach';
  // A finish names only what was sent; the next line sets it against the total, to show how much
  // is left.
  if (ended === 'finished') return { label: `Done: ${sent} LinkedIn ${noun} sent`, state: 'done' };
  if (ended) return { label: `Ended: ${sent} of ${total} LinkedIn ${noun} sent`, state: 'partial' };
  const label =
    total === 0 ? 'Starting LinkedIn outreach…' : `Sending LinkedIn ${noun}: ${sent} of ${total}`;
  return { label, state: 'running' };
}

function campaignsLabel({ sent, total, templateName, ended }: Progress<'campaigns'>): JobLabel {
  if (ended === 'finished') return { label: `Done: ${counted(sent, 'email')} sent`, state: 'done' };
  if (ended) return { label: `Ended: ${sent} of ${total} emails sent`, state: 'partial' };
  // Brings its own leading space, so the sentence closes up without a name: "Sending emails: 4 of
  // 20", or "Sending emails with "Intro": 4 of 20".
  const template = templateName ? ` with "${templateName}"` : '';
  const label =
    total === 0 ? 'Starting email campaign…' : `Sending emails${template}: ${sent} of ${total}`;
  return { label, state: 'running' };
}
