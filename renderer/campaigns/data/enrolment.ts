/*
 * Serves the enrolment of recipients, either many from a dataset or one typed by hand. The queries
 * page through the datasets and fetch the columns of the chosen one; pure functions then turn the
 * user's mapping or typed values into a request, and the mutations send it. Both kinds of request
 * take the address field from primaryFieldOf, so the campaign decides which address is asked for.
 * After a success everything cached under "campaigns" is marked stale.
 */
import { useInfiniteQuery, useQuery, useQueryClient } from '@tanstack/react-query';
import { useTellingMutation } from '../../app/late-answers';
import {
  enrollFromDataset,
  enrollIndividualRecipient,
  getDatasetColumns,
  listDatasets,
} from '../../app/rest';
import { nameOf } from './detail';
import { type Change, logFailure } from './queries';
import { type Campaign, readColumnNames, readDatasetPage, readEnrolment } from './records';
import { furtherVariables, primaryFieldOf } from './variables';

const PAGE_SIZE = 10;

/** The datasets to take recipients from, as far as they were asked for. */
export function useDatasetChoice() {
  return useInfiniteQuery({
    queryKey: ['enrolment-datasets'],
    queryFn: async ({ pageParam }) =>
      readDatasetPage(await listDatasets({ limit: PAGE_SIZE, offset: pageParam })),
    initialPageParam: 0,
    // Counts the pages asked for, not the datasets received. With a total of 25 the next offsets
    // are 10 and 20; after the third page 30 is past the total, and undefined ends the paging.
    getNextPageParam: ({ total }, pages) => {
      const asked = pages.length * PAGE_SIZE;
      return asked < total ? asked : undefined;
    },
    select: ({ pages }) => {
      // A list that changes between two loads can bring the same dataset on two pages. The map
      // keeps it once, at its first place but with its latest content.
      const all = new Map(pages.flatMap((page) => page.datasets).map((one) => [one.id, one]));
      return { datasets: [...all.values()], total: pages.at(-1)?.total ?? 0 };
    },
  });
}

export function useColumnNames(datasetId: string) {
  return useQuery({
    queryKey: ['enrolment-columns', datasetId],
    // A column name that occurs twice is offered once, in the place where it came first.
    queryFn: async () => [...new Set(readColumnNames(await getDatasetColumns(datasetId)))],
  });
}

export interface EnrollFromDatasetRequest {
  lead_table_id: string;
  /** The column of the addresses, by the campaign's channel. */
  email_column?: string;
  linkedin_column?: string;
  /** The column of each merge field. */
  variable_mapping?: Record<string, string>;
  max_per_company: number;
}

/** What needs a column: first the address, then each merge field that is about the recipient. */
export function mapperVariables(campaign: Campaign, variables: string[]): string[] {
  const primary = primaryFieldOf(campaign);
  return [primary, ...variables.filter((name) => name !== primary && name !== 'sender_name')];
}

export function enrolmentRequest(
  campaign: Campaign,
  datasetId: string,
  variables: string[],
  mapping: ReadonlyMap<string, string>,
  onePerCompany: boolean,
): EnrollFromDatasetRequest {
  // The address goes into a field of its own and must not turn up in the mapping again. If the
  // primary field is "email" and the message uses email, first_name and sender_name, only
  // first_name is left in others. A field without a chosen column is sent as an empty string, not
  // left out.
  const [primary = '', ...others] = mapperVariables(campaign, variables);
  const columnOf = (name: string) => mapping.get(name) ?? '';
  const addressColumn = campaign.channel === 'linkedin' ? 'linkedin_column' : 'email_column';
  return {
    lead_table_id: datasetId,
    [addressColumn]: columnOf(primary),
    ...(others.length > 0 && {
      variable_mapping: Object.fromEntries(others.map((name) => [name, columnOf(name)])),
    }),
    max_per_company: onePerCompany ? 1 : 999,
  };
}

type PersonField = 'email' | 'name' | 'company' | 'title' | 'linkedin_url';
export interface IndividualRequest extends Partial<Record<PersonField, string>> {
  /** What the message asks for beyond these. */
  metadata?: Record<string, string>;
}

/** Blank fields are left out. */
export function individualRequest(
  campaign: Campaign,
  variables: string[],
  values: ReadonlyMap<string, string>,
): IndividualRequest {
  const typed = (names: string[]) =>
    Object.fromEntries(
      names.flatMap((name) => {
        // Blank input yields an empty list, which flatMap drops, so the key itself is absent from
        // the request.
        const value = values.get(name)?.trim();
        return value ? [[name, value]] : [];
      }),
    );
  const metadata = typed(furtherVariables(campaign, variables));
  // Of the two address fields only the campaign's primary one is taken over here, even if values
  // holds both.
  const primary = primaryFieldOf(campaign);
  return {
    ...(primary === 'email' && typed(['email'])),
    ...typed(['name', 'company', 'title']),
    ...(primary === 'linkedin_url' && typed(['linkedin_url'])),
    ...(Object.keys(metadata).length > 0 && { metadata }),
  };
}

export const useEnrollFromDataset = ({ id, name }: Campaign, dataset: string) =>
  useEnrolment({
    failure: '[EnrollPanel] enroll failed:',
    change: async (request: EnrollFromDatasetRequest) =>
      readEnrolment(await enrollFromDataset(id, { ...request })),
    notDone: () => `Nobody of “${dataset}” was added to the campaign “${name}”.`,
  });

export const useEnrollIndividual = ({ id, name }: Campaign) =>
  useEnrolment({
    failure: '[EnrollPanel] manual enroll failed:',
    change: (request: IndividualRequest) => enrollIndividualRecipient(id, { ...request }),
    notDone: (request) => `${nameOf(request)} was not added to the campaign “${name}”.`,
  });

/**
 * Differs from useChange in that the reload is started but not awaited, so the mutation is over as
 * soon as the backend has answered.
 */
function useEnrolment<Request, Answer>({ failure, change, notDone }: Change<Request, Answer>) {
  const client = useQueryClient();
  return useTellingMutation({
    notDone,
    mutationFn: (request: Request) => logFailure(failure, () => change(request)),
    // Nobody waits for it: whoever looks at the campaign sees it when it has come.
    onSuccess: () => void client.invalidateQueries({ queryKey: ['campaigns'] }),
  });
}
