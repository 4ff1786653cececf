import { useQuery, useQueryClient } from '@tanstack/react-query';
import { messageOf } from '../../../bridge/shared/message-of';
import { once } from '../../../bridge/shared/once';
import { useTellingMutation } from '../../app/late-answers';
import {
  createCampaign,
  createEmailTemplate,
  deleteCampaign,
  deleteEmailTemplate,
  listCampaigns,
  listEmailTemplates,
  pauseCampaign,
  resumeCampaign,
  sendCampaignNow,
  updateCampaign,
  updateEmailTemplate,
} from '../../app/rest';
import { useUI, useUIState } from '../../app/ui-state';
import { useFreshOnReturn } from '../../app/views';
import { useConnectedServices } from '../../settings';
import { createRequest, type NewCampaign } from './create-request';
import { inOwnTime, loadLimits } from './outreach-limits';
import {
  type Campaign,
  type EmailTemplate,
  readCampaign,
  readCampaigns,
  readTemplate,
  readTemplates,
} from './records';

const POLL_MS = 30_000;
/** Who could not answer, or has asked to wait, is left alone for a while. */
const AFTER_FAILURE_MS = 120_000;
const CRED_TTL_MS = 60_000;

/** Everything of campaigns that the backend has told begins with this. */
const CAMPAIGNS = ['campaigns'];
const LIST = [...CAMPAIGNS, 'list'];
const TEMPLATES = ['email-templates'];

/** The campaigns. While one of them runs and the panel is in view, they are read again and again. */
export function useCampaigns() {
  const isInView = useIsInView();
  return useQuery({
    queryKey: LIST,
    queryFn: () =>
      logFailure('[useCampaigns] Failed:', async () => readCampaigns(await listCampaigns())),
    refetchInterval: ({ state }) =>
      isInView && state.data?.some(({ status }) => status === 'active') && pollPace(state),
  });
}

/** How long to wait before what runs is read again. A hidden window reads nothing. */
export const pollPace = ({ status }: { status: string }, usual = POLL_MS): number =>
  status === 'error' ? AFTER_FAILURE_MS : usual;

export function useEmailTemplates() {
  return useQuery({
    queryKey: TEMPLATES,
    queryFn: () =>
      logFailure('[useEmailTemplates] Failed:', async () =>
        readTemplates(await listEmailTemplates()),
      ),
  });
}

/** Changes of campaigns. Each is over when the screen shows what came of it. */
export function useCreateCampaign() {
  const { tell } = useUI();
  return useChange({
    failure: '[CampaignCreationWizard] create failed:',
    change: (request: NewCampaign) => makeCampaign(request, tell),
    notDone: ({ name }) => `The campaign “${name.trim()}” was not created.`,
  });
}

/** Makes a campaign that keeps to the user's limits, in their own time. */
export async function makeCampaign(request: NewCampaign, tell: (notice: { text: string }) => void) {
  const limits = await loadLimits(request.channel);
  const campaign = readCampaign(await createCampaign(createRequest(request, limits)));
  if (!campaign) throw new Error('Campaign creation returned no ID');
  const schedule = inOwnTime(campaign, limits);
  if (schedule) {
    // The campaign is there: making it again would make two.
    await updateCampaign(campaign.id, { ...schedule }).catch((error) => {
      console.error('[CampaignCreationWizard] time zone failed:', error);
      tell({ text: `Choose your time zone in the schedule of “${campaign.name}”.` });
    });
  }
  return campaign;
}

/** `onDone` is called even when whoever asked for it has closed meanwhile. */
export const useDeleteCampaign = (onDone: () => void) =>
  useChange({
    // Not the campaign itself, which is still on show: it can't be read any more.
    refreshed: LIST,
    failure: '[CampaignDetailView] delete failed:',
    change: ({ id }: Pick<Campaign, 'id' | 'name'>) =>
      once(`delete campaign ${id}`, () => deleteCampaign(id)),
    notDone: ({ name }) => `“${name}” could not be deleted.`,
    done: ({ name }) => `“${name}” is deleted.`,
    onDone,
  });

export const useSaveSchedule = ({ id, name }: Campaign) =>
  useChange({
    failure: '[CampaignDetailView] schedule failed:',
    change: (schedule: object) => updateCampaign(id, { ...schedule }),
    notDone: () => `The campaign “${name}” keeps its old schedule.`,
  });

export const useToggleStatus = () =>
  useChange({
    failure: '[CampaignDetailView] toggle failed:',
    change: ({ id, status }: Pick<Campaign, 'id' | 'name' | 'status'>) => {
      if (status === 'active') return pauseCampaign(id);
      return status === 'paused' ? resumeCampaign(id) : sendCampaignNow(id);
    },
    notDone: ({ name, status }) =>
      status === 'active'
        ? `The campaign “${name}” was not paused and goes on sending.`
        : `The campaign “${name}” was not started.`,
  });

/** Stores a template: a new one, or changes of the one with the id. Answers its id. */
export const useSaveTemplate = (id?: string) =>
  useChange({
    refreshed: TEMPLATES,
    failure: '[EmailTemplateEditor] save failed:',
    change: async (request: { name: string }) => {
      if (!id) return readTemplate(await createEmailTemplate({ ...request })).id;
      await updateEmailTemplate(id, { ...request });
      return id;
    },
    notDone: ({ name }) => `The template “${name}” was not saved.`,
  });

export const useDeleteTemplate = (onDone: () => void) =>
  useChange({
    refreshed: TEMPLATES,
    failure: '[TemplatesView] delete failed:',
    change: ({ id }: EmailTemplate) => once(`delete template ${id}`, () => deleteEmailTemplate(id)),
    notDone: ({ name }) => `The template “${name}” could not be deleted.`,
    done: ({ name }) => `“${name}” is deleted.`,
    onDone,
  });

export interface Change<Value, Answer> {
  /** What is read again. */
  refreshed?: readonly string[];
  /** For the log. */
  failure: string;
  change: (value: Value) => Promise<Answer>;
  notDone: (value: Value) => string;
  done?: (value: Value) => string;
  onDone?: () => void;
}

export function useChange<Value, Answer>({
  refreshed = CAMPAIGNS,
  failure,
  change,
  onDone,
  ...words
}: Change<Value, Answer>) {
  const client = useQueryClient();
  return useTellingMutation({
    ...words,
    mutationFn: (value: Value) => logFailure(failure, () => change(value)),
    onSuccess: async () => {
      await client.invalidateQueries({ queryKey: refreshed });
      onDone?.();
    },
  });
}

/** From which accounts something can be sent; undefined while that isn't known. */
export const useConnections = () =>
  useConnectedServices({ enabled: useIsInView(), staleTime: CRED_TTL_MS });

export function useFreshCampaigns(): void {
  const client = useQueryClient();
  useFreshOnReturn(useIsInView(), (options) => {
    for (const queryKey of [CAMPAIGNS, TEMPLATES]) {
      void client.invalidateQueries({ queryKey }, options);
    }
  });
}

export const useIsInView = () => useUIState().activeSidebarItem === 'campaigns';

const lastTold = new Map<string, string>();

/**
 * Leaves a line about a failure for whoever looks into it, and passes it on. What fails again and again
 * for the same reason is told once.
 */
export async function logFailure<Answer>(
  what: string,
  ask: () => Promise<Answer>,
): Promise<Answer> {
  try {
    const answer = await ask();
    lastTold.delete(what);
    return answer;
  } catch (error) {
    if (lastTold.get(what) !== messageOf(error)) console.error(what, error);
    lastTold.set(what, messageOf(error));
    throw error;
  }
}
