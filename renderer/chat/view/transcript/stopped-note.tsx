import { useQuery } from '@tanstack/react-query';
import { z } from 'zod';
import { BackendRefusal } from '../../../../bridge/shared/backend-refusal';
import { getCampaign, getDataset } from '../../../app/rest';
import { reader, text } from '../../../app/tolerant';
import { type StartedWork, type ToolCallRecord, useChat, workStartedBy } from '../../core';
import { Link } from '../markdown/link';
import styles from './stopped-note.module.css';

interface Props {
  toolCalls?: readonly ToolCallRecord[];
}

/** Says that a reply was stopped, and what goes on that it has started. */
export function StoppedNote({ toolCalls }: Props) {
  return (
    <>
      <p className={styles.note}>Stopped before it was finished</p>
      <GoesOn toolCalls={toolCalls} />
    </>
  );
}

/** The same of work that is listed elsewhere. */
export function WorkGoesOn({
  conversationId,
  requestId,
}: Record<'conversationId' | 'requestId', string>) {
  const { projects } = useChat();
  const { data } = useQuery({
    queryKey: ['work', conversationId, requestId],
    queryFn: () => projects.callsFor(conversationId, requestId),
  });
  return <GoesOn toolCalls={data} />;
}

function GoesOn({ toolCalls = [] }: Props) {
  const started = toolCalls.flatMap((call) => workStartedBy(call) ?? []);
  const byId = new Map(started.map((work) => [work.id, work]));
  return [...byId].map(([id, { kind }]) =>
    id ? (
      <Started key={id} kind={kind} id={id} />
    ) : (
      <p key="unknown" className={styles.note}>
        Results may still arrive under Accounts → Datasets
      </p>
    ),
  );
}

const state = z.object({ name: text, status: text });
const readCampaign = reader(state);
const readSearch = reader(z.object({ table: state }).transform(({ table }) => table));

type State = z.output<typeof state>;
/** What stands before the link, in it and behind it. */
type Words = [before: string, link: string, after?: string];

interface Following {
  /** Changes to what stands under this key are seen at once. */
  key: string;
  read: (id: string) => Promise<State>;
  link: string;
  /** The status for as long as it goes on, and how often that is looked at. */
  status: string;
  everyMs: number;
  /** Nothing where there is nothing to say. Without a state it could not be read. */
  say: (state?: State) => Words | undefined;
}

const CAMPAIGN_STANDS = new Map([
  ['active', 'is still sending'],
  ['paused', 'is paused'],
  ['completed', 'is done'],
]);

const FOLLOWED: Record<StartedWork['kind'], Following> = {
  campaign: {
    key: 'campaigns',
    read: (id) => getCampaign(id).then(readCampaign),
    link: 'tindral://campaign/',
    status: 'active',
    everyMs: 60_000,
    say(state) {
      if (!state) return ['The campaign', 'it started', 'may still be sending'];
      const stands = CAMPAIGN_STANDS.get(state.status);
      return stands ? ['The campaign', state.name || 'it started', stands] : undefined;
    },
  },
  search: {
    key: 'dataset',
    read: (id) => getDataset(id, { limit: 1 }).then(readSearch),
    link: 'tindral://dataset/',
    status: 'generating',
    everyMs: 10_000,
    say(state) {
      if (!state) return ['The search may still go on in', 'its dataset'];
      const name = state.name || 'its dataset';
      if (state.status === 'generating') return ['The search goes on in', name];
      if (state.status.startsWith('error')) return ['The search has failed:', name];
      const isEmpty = state.status === 'completed_no_results';
      return [`The search is done${isEmpty ? ' and found nothing' : ''}:`, name];
    },
  },
};

const LOOK_AGAIN_MS = 10_000;

function Started({ kind, id }: { kind: StartedWork['kind']; id: string }) {
  const { key, read, link, status, everyMs, say } = FOLLOWED[kind];
  const { data, isPending } = useQuery({
    queryKey: [key, 'started', id],
    queryFn: () => read(id).catch(nothingIfGone),
    refetchInterval: ({ state }) => {
      if (state.data?.status === status) return everyMs;
      // Once more: the start may have been on its way when the reply was stopped.
      return state.dataUpdateCount + state.errorUpdateCount < 2 && LOOK_AGAIN_MS;
    },
    refetchOnWindowFocus: true,
  });
  const words = isPending || data === null ? undefined : say(data);
  if (!words) return null;
  const [before, name, after] = words;
  return (
    <p className={styles.note}>
      {before} <Link href={link + id}>{name}</Link>
      {after && ` ${after}`}
    </p>
  );
}

function nothingIfGone(error: unknown): null {
  if (error instanceof BackendRefusal && error.status === 404) return null;
  throw error;
}
