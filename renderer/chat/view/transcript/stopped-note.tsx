import { useQuery } from '@tanstack/react-query';
import { z } from 'zod';
import { BackendRefusal } from '../../../../bridge/shared/backend-refusal';
import { getCampaign } from '../../../app/rest';
import { reader, text } from '../../../app/tolerant';
import { campaignStartedBy, type ToolCallRecord } from '../../core';
import { Link } from '../markdown/link';
import styles from './message-block.module.css';

const LOOK_AGAIN_MS = 10_000;
const FOLLOW_EVERY_MS = 60_000;

/** Says that a reply was stopped, and which campaigns go on that it has started. */
export function StoppedNote({ toolCalls = [] }: { toolCalls?: readonly ToolCallRecord[] }) {
  const started = toolCalls.flatMap(
    (call) => (!call.failed && campaignStartedBy(call.input)) || [],
  );
  return (
    <p className={styles.note}>
      Stopped before it was finished
      {[...new Set(started)].map((id) => (
        <StartedCampaign key={id} id={id} />
      ))}
    </p>
  );
}

const readCampaign = reader(z.object({ name: text, status: text }));

function StartedCampaign({ id }: { id: string }) {
  const { data, isPending } = useQuery({
    queryKey: ['campaigns', 'started', id],
    queryFn: () => getCampaign(id).then(readCampaign, nothingIfGone),
    refetchInterval: ({ state }) => {
      if (state.data?.status === 'active') return FOLLOW_EVERY_MS;
      // Once more: the start may have been on its way when the reply was stopped.
      return state.dataUpdateCount + state.errorUpdateCount < 2 && LOOK_AGAIN_MS;
    },
    refetchOnWindowFocus: true,
  });
  if (isPending || (data !== undefined && data?.status !== 'active')) return null;
  return (
    <>
      . The campaign <Link href={`tindral://campaign/${id}`}>{data?.name || 'it started'}</Link>{' '}
      {data ? 'is still sending' : 'may still be sending'}
    </>
  );
}

function nothingIfGone(error: unknown): null {
  if (error instanceof BackendRefusal && error.status === 404) return null;
  throw error;
}
