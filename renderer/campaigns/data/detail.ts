import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useTellingMutation } from '../../app/late-answers';
import {
  getCampaign,
  getCampaignStats,
  listRecipients,
  reEnrollRecipient,
  removeRecipient,
  retryRecipient,
  updateRecipient,
} from '../../app/rest';
import { logFailure, pollPace, useChange, useIsInView } from './queries';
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
      logFailure('[CampaignDetailView] fetch failed:', async (): Promise<CampaignDetail> => {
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
      logFailure('[CampaignDetailView] waiting failed:', async () => {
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
export function useRecipientActions({ id: campaignId, name: campaign }: Campaign) {
  const client = useQueryClient();
  const queryKey = keyOf(campaignId);
  const show = useShow(campaignId);
  const refresh = () => client.invalidateQueries({ queryKey: ['campaigns'] });

  const removals = [...queryKey, 'removal'];
  const remove = useTellingMutation({
    mutationKey: removals,
    notDone: (person: CampaignRecipient) =>
      `${nameOf(person)} is still in the campaign “${campaign}”.`,
    mutationFn: (person: CampaignRecipient) =>
      logFailure('[CampaignDetailView] remove failed:', () =>
        removeRecipient(campaignId, person.id),
      ),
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
  const retry = useChange({
    failure: '[CampaignDetailView] retry failed:',
    change: ({ id }: CampaignRecipient) => retryRecipient(campaignId, id),
    notDone: (person) => `“${campaign}” was not sent to ${nameOf(person)} again.`,
  });
  const reEnroll = useChange({
    failure: '[CampaignDetailView] re-enroll failed:',
    change: ({ id }: CampaignRecipient) => reEnrollRecipient(campaignId, id),
    notDone: (person) => `${nameOf(person)} was not enrolled in “${campaign}” again.`,
  });
  const loadMore = useMutation({
    mutationFn: (offset: number) =>
      logFailure('[CampaignDetailView] load more failed:', async () =>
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
  return { remove, retry, reEnroll, loadMore };
}

/** Adds what a recipient lacked. */
export function useRepair({ id: campaignId, name: campaign }: Campaign, person: CampaignRecipient) {
  const show = useShow(campaignId);
  return useChange({
    failure: '[CampaignDetailView] fix failed:',
    change: async (changes: RecipientUpdateRequest) => {
      const repaired = readRecipient(await updateRecipient(campaignId, person.id, { ...changes }));
      await show(({ recipients }) => ({
        recipients: recipients.map((one) => (one.id === repaired.id ? repaired : one)),
      }));
    },
    notDone: () => `What ${nameOf(person)} lacked in the campaign “${campaign}” was not saved.`,
  });
}

/** Changes what is on show; a load that is under way would bring back what was before. */
function useShow(campaignId: string) {
  const client = useQueryClient();
  const queryKey = keyOf(campaignId);
  return async (change: (before: CampaignDetail) => Partial<CampaignDetail>) => {
    await client.cancelQueries({ queryKey });
    client.setQueryData<CampaignDetail>(
      queryKey,
      (before) => before && { ...before, ...change(before) },
    );
  };
}

/** What a recipient is called, by what is known of them. */
export const nameOf = ({
  name,
  email,
  linkedin_url,
}: Partial<Pick<CampaignRecipient, 'name' | 'email' | 'linkedin_url'>>) =>
  name || email || linkedin_url || 'The recipient';

/** Only what was missing and has been typed. */
export interface RecipientUpdateRequest {
  email?: string;
  linkedin_url?: string;
  metadata?: Record<string, string>;
}
