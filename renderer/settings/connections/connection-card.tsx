import { type ReactNode, useId } from 'react';
import { errorText } from '../../app/friendly-errors';
import { Badge, type Brand, BrandMark, RetryBanner, RingSpinner } from '../../ui';
import styles from './connection-card.module.css';

interface CardProps {
  /** The service's id in the menu that leads here. */
  id: string;
  brand: Brand;
  title: string;
  text: string;
  /** What adds a connection. */
  action?: ReactNode;
  children: ReactNode;
}

/** One service, with what is connected of it. */
export function ConnectionCard({ id, brand, title, text, action, children }: CardProps) {
  const headingId = useId();
  return (
    <section
      id={`settings-connection-${id}`}
      className={styles.card}
      aria-labelledby={headingId}
      tabIndex={-1}
    >
      <header className={styles.head}>
        <span className={styles.mark}>
          <BrandMark brand={brand} size={18} />
        </span>
        <div className={styles.text}>
          <h3 id={headingId}>{title}</h3>
          <p>{text}</p>
        </div>
        {action}
      </header>
      {children}
    </section>
  );
}

interface RowProps {
  title: string;
  isPrimary?: boolean;
  status: string;
  /** "busy" is on its way to working. */
  tone: 'good' | 'busy' | 'bad';
  /** Why it doesn't work. */
  problem?: string | null;
  children: ReactNode;
}

/** One connected account, and what can be done with it. */
export function ConnectionRow({ title, isPrimary, status, tone, problem, children }: RowProps) {
  return (
    <li className={styles.row}>
      <div className={styles.text}>
        <strong title={title}>
          <span>{title}</span>
          {isPrimary && <Badge tone="accent">PRIMARY</Badge>}
        </strong>
        <p className={styles.status} data-tone={tone}>
          {status}
        </p>
        {problem && <p className={styles.problem}>{problem}</p>}
      </div>
      <div className={styles.actions}>{children}</div>
    </li>
  );
}

export function ConnectionList({ children }: { children: ReactNode }) {
  return <ul>{children}</ul>;
}

interface EmptyProps {
  title: string;
  text: string;
  children: ReactNode;
}

export function NothingConnected({ title, text, children }: EmptyProps) {
  return (
    <div className={styles.empty}>
      <div className={styles.text}>
        <strong>{title}</strong>
        <p>{text}</p>
      </div>
      {children}
    </div>
  );
}

interface Query<Data> {
  data: Data | undefined;
  error: unknown;
  isFetching: boolean;
  refetch: () => unknown;
}

interface LoadedProps<Data> {
  query: Query<Data>;
  /** What is being loaded: "Loading Gmail…". */
  label: string;
  children: (data: Data) => ReactNode;
}

/** What a section has loaded. A failure says so, above what was there before. */
export function Loaded<Data>({ query, label, children }: LoadedProps<Data>) {
  const { data, error } = query;
  return (
    <>
      {error != null && (
        <RetryBanner tone={data === undefined ? 'error' : 'warning'} query={query}>
          {errorText(error, 'Failed to load')}
        </RetryBanner>
      )}
      {data === undefined
        ? !error && (
            <div className={styles.loading}>
              <RingSpinner size="sm" text={label} />
            </div>
          )
        : children(data)}
    </>
  );
}
