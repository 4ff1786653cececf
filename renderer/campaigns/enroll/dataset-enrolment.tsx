/*
 * Leads through three steps: picking a dataset, mapping its columns to the campaign's variables,
 * and reading the outcome. The outer component holds the picked dataset and the result, and these
 * two alone decide which step is on screen. The mapping step sends the request and hands its
 * result up, which brings on the outcome. Only when that has been shown for its reading time does
 * the caller hear that people were enrolled.
 */
import { ArrowLeft, CircleCheck, Table2 } from 'lucide-react';
import { useRef, useState } from 'react';
import { errorText } from '../../app/friendly-errors';
import { useAfter } from '../../app/timers';
import { useUI } from '../../app/ui-state';
import { useFreshOnReturn } from '../../app/views';
import {
  Banner,
  Button,
  EmptyState,
  IconButton,
  QueryView,
  SwitchRow,
  useFocusInside,
} from '../../ui';
import { lacksAddresses, validateEnrollmentVariables } from '../data/column-warnings';
import {
  enrolmentRequest,
  mapperVariables,
  useColumnNames,
  useDatasetChoice,
  useEnrollFromDataset,
} from '../data/enrolment';
import { useIsInView } from '../data/queries';
import type { Campaign, EmailTemplate, EnrollFromDatasetResult } from '../data/records';
import { effectiveContent } from '../data/variables';
import { counted } from '../data/words';
import { ColumnMapper } from './column-mapper';
import styles from './enroll-panel.module.css';
import { RunningHint } from './running-hint';

/** How long the outcome can be read. */
const READING_MS = 2_500;

interface Props {
  campaign: Campaign;
  templates: EmailTemplate[];
  variables: string[];
  /**
   * Called once the outcome has had its time on screen, not at the moment the request succeeds.
   */
  onEnrolled: () => void;
}

/**
 * What the later steps need of a dataset: the id to ask for its columns and enrol from it, the
 * name to show.
 */
interface Dataset {
  id: string;
  name: string;
}

/** Takes recipients from a dataset: which one, which columns, and then the outcome. */
export function DatasetEnrolment({ onEnrolled, ...props }: Props) {
  const [dataset, setDataset] = useState<Dataset>();
  const [result, setResult] = useState<EnrollFromDatasetResult>();
  // Checked before the dataset, which is still set at this point; the other way round the mapping
  // step would stay on screen after a success.
  if (result) return <Outcome result={result} onRead={onEnrolled} />;
  if (!dataset) return <DatasetPicker onPick={setDataset} />;
  // Going back clears the dataset and so unmounts this step. Its mapping and switch are lost with
  // it, and the next dataset starts with nothing mapped.
  return (
    <MappingStep
      {...props}
      dataset={dataset}
      onBack={() => setDataset(undefined)}
      onDone={setResult}
    />
  );
}

/**
 * The list grows page by page. The button shows the total less what is loaded: with 45 datasets
 * and 20 of them here it offers "25 remaining". A row count of 0 is shown, while one that is null
 * or undefined is left out.
 */
function DatasetPicker({ onPick }: { onPick: (dataset: Dataset) => void }) {
  const query = useDatasetChoice();
  return (
    <>
      <QueryView
        query={query}
        failure="Your datasets could not be loaded"
        isEmpty={({ datasets }) => datasets.length === 0}
        empty={<EmptyState icon={Table2} title="No datasets found. Create one first." />}
      >
        {({ datasets }) => (
          <ul className={styles.datasets}>
            {datasets.map((dataset) => (
              <li key={dataset.id}>
                <button type="button" onClick={() => onPick(dataset)}>
                  <span>{dataset.name}</span>
                  {dataset.row_count !== null && dataset.row_count !== undefined && (
                    <small>{counted(dataset.row_count, 'row')}</small>
                  )}
                </button>
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {query.hasNextPage && query.data && (
        <Button
          size="sm"
          className={styles.more}
          busy={query.isFetchingNextPage && 'Loading…'}
          onClick={() => void query.fetchNextPage()}
        >
          Load more ({query.data.total - query.data.datasets.length} remaining)
        </Button>
      )}
    </>
  );
}

interface MappingProps extends Omit<Props, 'onEnrolled'> {
  dataset: Dataset;
  onBack: () => void;
  onDone: (result: EnrollFromDatasetResult) => void;
}

/**
 * Enrolling needs every wanted variable mapped to a column that exists now. The warnings only
 * inform: they do not hold the button back.
 */
function MappingStep({ campaign, templates, variables, dataset, onBack, onDone }: MappingProps) {
  const columns = useColumnNames(dataset.id);
  // A column may have been added meanwhile.
  useFreshOnReturn(useIsInView(), columns.refetch);
  // Replaced by a copy at each choice, since React would not render again for the same Map changed
  // in place.
  const [mapping, setMapping] = useState<ReadonlyMap<string, string>>(new Map());
  const [onePerCompany, setOnePerCompany] = useState(true);
  const enrolment = useEnrollFromDataset(campaign, dataset.name);
  const { openDatasetFromAccounts } = useUI();

  const view = useRef<HTMLDivElement>(null);
  useFocusInside(view, true);

  const wanted = mapperVariables(campaign, variables);
  // A column may have gone since it was chosen.
  const isMapped = (name: string) => !!columns.data?.includes(mapping.get(name) ?? '');
  // With email mapped to "Mail" and company to nothing, this is false. While the columns are still
  // loading no variable counts as mapped, so a wanted one keeps the button disabled.
  const isComplete = wanted.every(isMapped);
  const { subject, body } = effectiveContent(campaign, templates);
  // Without columns there is nothing to compare with, and the view of the query already tells of
  // loading, failure or an empty dataset.
  const warnings = columns.data?.length
    ? validateEnrollmentVariables(subject, body, columns.data, campaign.channel)
    : [];
  // A warning goes as soon as its variable is mapped, and comes back if that column disappears.
  const open = warnings.filter(({ variable }) => !isMapped(variable));
  // Stays quiet until columns have loaded, and once a column has been chosen for the address: the
  // choice counts for more than the names of the columns.
  const hasNoAddresses =
    !!columns.data?.length && !isMapped('email') && lacksAddresses(columns.data, campaign.channel);
  // Success swaps this step for the outcome. After a failure the step stays with its mapping,
  // shows the error and can send again. The way back is disabled while the request runs, so the
  // dataset cannot be changed under it.
  const enrol = () => {
    const request = enrolmentRequest(campaign, dataset.id, variables, mapping, onePerCompany);
    enrolment.mutate(request, { onSuccess: onDone });
  };

  return (
    <div ref={view} className={styles.mapping} tabIndex={-1}>
      <header>
        <IconButton label="Choose another dataset" disabled={enrolment.isPending} onClick={onBack}>
          <ArrowLeft />
        </IconButton>
        <div>
          <strong>{dataset.name}</strong>
          <p>Map each variable to a dataset column</p>
        </div>
      </header>
      <QueryView
        query={columns}
        failure="The dataset’s columns could not be loaded"
        isEmpty={({ length }) => length === 0}
        empty={<p className={styles.none}>This dataset has no columns yet.</p>}
      >
        {(names) => (
          <ColumnMapper
            variables={wanted}
            columns={names}
            mapping={mapping}
            onChange={(variable, column) => setMapping(new Map(mapping).set(variable, column))}
          />
        )}
      </QueryView>
      {hasNoAddresses && (
        <Banner
          tone="warning"
          action={
            <Button size="sm" onClick={() => openDatasetFromAccounts(dataset.id)}>
              Open dataset
            </Button>
          }
        >
          This dataset has no e-mail addresses. Open it and add a column “Email”.
        </Banner>
      )}
      {open.map(({ type, variable, message }) => (
        <Banner key={`${type} ${variable}`} tone="warning">
          {message}
        </Banner>
      ))}
      <SwitchRow
        label="Skip duplicate companies"
        hint="Only contact one person per company"
        checked={onePerCompany}
        onChange={setOnePerCompany}
      />
      <RunningHint campaign={campaign} />
      {enrolment.isError && <Banner tone="error">{errorText(enrolment.error)}</Banner>}
      <Button
        variant="primary"
        size="lg"
        disabled={!isComplete}
        busy={enrolment.isPending && 'Enrolling…'}
        onClick={enrol}
      >
        {isComplete ? 'Enroll recipients' : 'Map all fields to continue'}
      </Button>
    </div>
  );
}

function Outcome({ result, onRead }: { result: EnrollFromDatasetResult; onRead: () => void }) {
  // Nobody has to press anything: the outcome hands over by itself after READING_MS, two and a
  // half seconds.
  useAfter(READING_MS, true, onRead);
  return (
    <div className={styles.outcome} role="status">
      <CircleCheck aria-hidden />
      <strong>{result.enrolled_count} enrolled</strong>
      <p>{describeOutcome(result)}</p>
    </div>
  );
}

/**
 * With 3 skipped and 2 left out for their company it reads "3 skipped · 2 company deduped". A
 * count of 0 turns into false and is filtered out, so no separator is left hanging.
 */
function describeOutcome(result: EnrollFromDatasetResult): string {
  const { enrolled_count, skipped_count, company_skipped_count } = result;
  const parts = [
    skipped_count > 0 && `${skipped_count} skipped`,
    company_skipped_count > 0 && `${company_skipped_count} company deduped`,
  ].filter(Boolean);
  // Skipped people are named even if nobody was enrolled; the two general sentences are only for
  // results without any.
  if (parts.length > 0) return parts.join(' · ');
  return enrolled_count > 0 ? 'All recipients added successfully' : 'Nobody was added';
}
