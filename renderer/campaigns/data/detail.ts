import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import {
  getCampaign,
  getCampaignStats,
  listRecipients,
  reEnrollRecipient,
  removeRecipient,
  retryRecipient,
  updateRecipient,
} from '../../app/rest';
import { pollPace, told, useIsInView } from './queries';
import {
  type Campaign,
  type CampaignRecipient,
  type CampaignStats,
  readCampaign,
  readRecipient,
  readRecipientPage,
  readStats,
} from './records';

const PAGE_SIZE = 50;
/** What has just begun to go out is looked at more often, for a while. */
const FOLLOW_MS = 5_000;
const FOLLOWED_MS = 60_000;

interface CampaignDetail {
  /** Missing when there is no such campaign. */
  campaign?: Campaign;
  /** Missing when they could not be had. */
  stats?: CampaignStats;
  /** The recipients as far as they were asked for. */
  recipients: CampaignRecipient[];
  recipientTotal: number;
  /** Until when it counts as just begun. */
  followedUntil: number;
}

const keyOf = (id: string) => ['campaigns', 'one', id];

/** One campaign with its numbers and its first recipients, read all at once. */
export function useCampaignDetail(id: string) {
  const client = useQueryClient();
  const isInView = useIsInView();
  return useQuery({
    queryKey: keyOf(id),
    queryFn: () =>
      told('[CampaignDetailView] fetch failed:', async (): Promise<CampaignDetail> => {
        const before = client.getQueryData<CampaignDetail>(keyOf(id));
        const shown = before?.recipients.length ?? 0;
        const [campaign, stats, page] = await Promise.all([
          getCampaign(id).then(readCampaign),
          getCampaignStats(id)
            .then(readStats)
            .catch(() => undefined),
          listRecipients(id, { limit: Math.max(shown, PAGE_SIZE) }).then(readRecipientPage),
        ]);
        const wasStarted = before?.campaign?.status !== 'active' && campaign?.status === 'active';
        return {
          campaign,
          stats,
          recipients: page.recipients,
          recipientTotal: page.total,
          followedUntil:
            before && wasStarted ? Date.now() + FOLLOWED_MS : (before?.followedUntil ?? 0),
        };
      }),
    refetchInterval: ({ state }) => {
      const { campaign, followedUntil = 0 } = state.data ?? {};
      const usual = followedUntil > Date.now() ? FOLLOW_MS : undefined;
      return isInView && campaign?.status === 'active' && pollPace(state, usual);
    },
  });
}

/** Everybody who has a message to come, while the campaign waits for its start. */
export function useWaiting(id: string, status: string | undefined) {
  return useQuery({
    queryKey: ['campaigns', 'waiting', id],
    enabled: status !== undefined && status !== 'active' && status !== 'completed',
    queryFn: () =>
      told('[CampaignDetailView] waiting failed:', async () => {
        const all: CampaignRecipient[] = [];
        for (;;) {
          const asked = { status: 'enrolled', limit: PAGE_SIZE, offset: all.length };
          const { recipients, total } = readRecipientPage(await listRecipients(id, asked));
          all.push(...recipients);
          if (recipients.length === 0 || all.length >= total) return all;
        }
      }),
  });
}

/** What can be done with the recipients on show. */
export function useRecipientActions(campaignId: string) {
  const client = useQueryClient();
  const queryKey = keyOf(campaignId);
  /** Changes what is on show; a load that is under way would bring back what was before. */
  const show = async (change: (before: CampaignDetail) => Partial<CampaignDetail>) => {
    await client.cancelQueries({ queryKey });
    client.setQueryData<CampaignDetail>(
      queryKey,
      (before) => before && { ...before, ...change(before) },
    );
  };
  const refresh = () => client.invalidateQueries({ queryKey: ['campaigns'] });

  const removals = [...queryKey, 'removal'];
  const remove = useMutation({
    mutationKey: removals,
    mutationFn: (person: CampaignRecipient) =>
      told('[CampaignDetailView] remove failed:', () => removeRecipient(campaignId, person.id)),
    onMutate: async (person) => {
      let place = 0;
      await show(({ recipients, recipientTotal }) => {
        place = recipients.findIndex(({ id }) => id === person.id);
        return {
          recipients: recipients.filter(({ id }) => id !== person.id),
          recipientTotal: recipientTotal - 1,
        };
      });
      return place;
    },
    onError: (_error, person, place = 0) =>
      show(({ recipients, recipientTotal }) =>
        recipients.some(({ id }) => id === person.id)
          ? {}
          : {
              recipients: recipients.toSpliced(place, 0, person),
              recipientTotal: recipientTotal + 1,
            },
      ),
    // A load before the last one is through would show its row again.
    onSettled: () => (client.isMutating({ mutationKey: removals }) > 1 ? undefined : refresh()),
  });
  const retry = useMutation({
    mutationFn: ({ id }: CampaignRecipient) =>
      told('[CampaignDetailView] retry failed:', () => retryRecipient(campaignId, id)),
    onSuccess: refresh,
  });
  const reEnroll = useMutation({
    mutationFn: ({ id }: CampaignRecipient) =>
      told('[CampaignDetailView] re-enroll failed:', () => reEnrollRecipient(campaignId, id)),
    onSuccess: refresh,
  });
  const repair = useMutation({
    mutationFn: ({ id, changes }: { id: string; changes: RecipientUpdateRequest }) =>
      told('[CampaignDetailView] fix failed:', async () =>
        readRecipient(await updateRecipient(campaignId, id, { ...changes })),
      ),
    onSuccess: (person) =>
      show(({ recipients }) => ({
        recipients: recipients.map((one) => (one.id === person.id ? person : one)),
      })).then(refresh),
  });
  const loadMore = useMutation({
    mutationFn: (offset: number) =>
      told('[CampaignDetailView] load more failed:', async () =>
        readRecipientPage(await listRecipients(campaignId, { limit: PAGE_SIZE, offset })),
      ),
    onSuccess: async ({ recipients: more, total }) => {
      const wasLoading = client.isFetching({ queryKey }) > 0;
      await show(({ recipients }) => {
        const listed = new Set(recipients.map(({ id }) => id));
        return {
          recipients: [...recipients, ...more.filter(({ id }) => !listed.has(id))],
          recipientTotal: total,
        };
      });
      // That load may have been to tell what a click on "Pause" came to.
      if (wasLoading) await refresh();
    },
  });
  return { remove, retry, reEnroll, repair, loadMore };
}

/** Only what was missing and has been typed. */
export interface RecipientUpdateRequest {
  email?: string;
  linkedin_url?: string;
  metadata?: Record<string, string>;
}
