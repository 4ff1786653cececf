/*
 * Draws the search palette and holds its state: the typed text, the chosen category and the recent
 * searches. On each render the text is split into words, the index is ranked by them, and the
 * groups found become rows with those words marked. A chosen result is opened in the way of its
 * category, and closing saves the text as a recent search. While the field is blank, the recent
 * searches and a welcome take the place of results.
 */
import { Clock, X } from 'lucide-react';
import { useState } from 'react';
import { useUI } from '../../app/ui-state';
import { counted } from '../../app/words';
import { Badge, FilterPills, IconButton, Palette, type PaletteRow, RingSpinner } from '../../ui';
import { MarkedText } from '../marked-text';
import { getRecentSearches, saveRecentSearch } from './recent-searches';
import {
  CATEGORIES,
  CATEGORY_ORDER,
  type SearchCategory,
  type SearchResult,
  tokenize,
} from './results';
import { type Ranking, rank } from './scoring';
import styles from './search-dialog.module.css';
import { useSearchIndex } from './use-search-index';

/** Finds people, datasets, campaigns, meetings and routines, and opens them. */
export function SearchDialog({ onClose }: { onClose: () => void }) {
  const { user } = useUI();
  const open = useOpen();
  const [query, setQuery] = useState('');
  const [chosen, setChosen] = useState<SearchCategory>();
  // Read once, on the first render, so the list does not shift while the dialog is open.
  const [recent] = useState(() => getRecentSearches(user.id));
  // The index may be incomplete: sources are added as they answer. The query goes in too, because
  // the backend can find records that were not loaded beforehand.
  const { index, totals, missing, isLoading, isFinding } = useSearchIndex(query);
  const words = tokenize(query);
  // `chosen` narrows the groups but not the counts, so the pills keep their numbers. With 1
  // contact and 61 campaigns matching, choosing contacts leaves one row while the total stays 62.
  const ranking = rank(index, words, chosen, totals);
  // The rows on display, of which there are at most 50, and not all that match.
  const count = ranking.groups.reduce((sum, { results }) => sum + results.length, 0);
  // Blanks alone count as no query. "!!!" does count as one, though it has no words, and therefore
  // finds nothing.
  const hasQuery = query.trim() !== '';

  const rowOf = (result: SearchResult): PaletteRow => {
    const { category, id, title, subtitle } = result;
    const { icon: Icon } = CATEGORIES[category];
    // The category is part of the id because records from different sources may share one.
    return {
      id: `${category}-${id}`,
      icon: <Icon aria-hidden />,
      label: <MarkedText text={title} marks={words} />,
      detail: subtitle && <MarkedText text={subtitle} marks={words} />,
      end: <Marks {...result} />,
      onChoose: () => open(result),
    };
  };
  const found = ranking.groups.map(({ category, results }) => ({
    id: category,
    label: <Heading category={category} shown={results.length} count={ranking.counts[category]} />,
    rows: results.map(rowOf),
  }));
  // The text can serve as the id, since a search saved again replaces its earlier entry.
  const earlier = {
    id: 'recent',
    label: 'Recent',
    rows: recent.map((text) => ({
      id: text,
      icon: <Clock aria-hidden />,
      label: text,
      staysOpen: true,
      // Only fills the field, so the palette has to stay open to show what is found.
      onChoose: () => setQuery(text),
    })),
  };

  return (
    <Palette
      label="Smart search"
      placeholder="Smart search across your workspace…"
      query={query}
      onQueryChange={setQuery}
      fieldEnd={
        <>
          {query && (
            <IconButton
              label="Clear search"
              onMouseDown={keepFocus}
              onClick={() => {
                // Clearing drops the category as well. Editing the text keeps it.
                setQuery('');
                setChosen(undefined);
              }}
            >
              <X aria-hidden />
            </IconButton>
          )}
          <kbd>Esc</kbd>
        </>
      }
      toolbar={
        ranking.total > 0 && <Filter ranking={ranking} chosen={chosen} onChoose={setChosen} />
      }
      filter={chosen}
      groups={hasQuery ? found : [earlier]}
      empty={
        hasQuery && (isLoading || isFinding ? <Indexing /> : <NoResults query={query.trim()} />)
      }
      after={hasQuery ? <Missing categories={missing} /> : <Welcome isLoading={isLoading} />}
      footer={hasQuery && count > 0 && <Foot count={count} />}
      onClose={() => {
        // Only what stands in the field at closing is saved, not each step of the typing. Texts
        // shorter than two characters after trimming are skipped there.
        saveRecentSearch(user.id, query);
        onClose();
      }}
    />
  );
}

function useOpen(): (result: SearchResult) => void {
  const ui = useUI();
  // The record type makes the compiler ask for an entry when a category is added. The functions
  // are taken off `ui` and called without it, so they must not rely on `this`.
  const ways: Record<SearchCategory, (id: string) => void> = {
    contacts: ui.openAccount,
    leads: ui.openDatasetFromAccounts,
    campaigns: ui.openCampaign,
    meetings: ui.openMeeting,
    // Leads to the routines as a whole; the id is not used.
    workflows: () => ui.setActiveSidebarItem('routines'),
  };
  return ({ category, id }) => ways[category](id);
}

/** The field has the focus, whatever the pointer does. */
const keepFocus = (event: { preventDefault(): void }) => event.preventDefault();

interface FilterProps {
  ranking: Ranking;
  /**
   * Undefined means all categories.
   */
  chosen: SearchCategory | undefined;
  onChoose: (category: SearchCategory | undefined) => void;
}

/**
 * Offers only categories with a match. The pills need an id for "All", so 'all' stands for
 * undefined on the way in and is turned back on the way out.
 */
function Filter({ ranking: { counts, total }, chosen, onChoose }: FilterProps) {
  const options = CATEGORY_ORDER.filter((category) => counts[category]).map((category) => {
    const { label, icon: Icon } = CATEGORIES[category];
    return { id: category, label, icon: <Icon size={13} aria-hidden />, count: counts[category] };
  });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only leaves the focus where it is
    <div className={styles.filter} onMouseDown={keepFocus}>
      <FilterPills
        label="Show"
        options={[{ id: 'all', label: 'All', count: total }, ...options]}
        value={chosen ?? 'all'}
        onChange={(id) => onChoose(id === 'all' ? undefined : id)}
      />
    </div>
  );
}

interface HeadingProps {
  category: SearchCategory;
  shown: number;
  /**
   * May exceed `shown`, because the rows are cut at 50 or because the backend reports more than it
   * sent.
   */
  count: number | undefined;
}

/**
 * With 50 shown and a count of 61 it reads "50 of 61"; if both are equal, or no count is known,
 * just the one number.
 */
function Heading({ category, shown, count = shown }: HeadingProps) {
  const { label, icon: Icon } = CATEGORIES[category];
  return (
    <>
      <Icon size={12} aria-hidden />
      {label}
      <span>{shown < count ? `${shown} of ${count}` : shown}</span>
    </>
  );
}

/**
 * `links` is only set when the title is a name known in at least two categories, and it leaves out
 * the result's own.
 */
function Marks({ links = [], meta }: SearchResult) {
  return (
    <span className={styles.marks}>
      {links.map((category) => {
        const { label, icon: Icon } = CATEGORIES[category];
        return (
          <span
            key={category}
            role="img"
            aria-label={`Also in ${label}`}
            title={`Also in ${label}`}
          >
            <Icon size={12} aria-hidden />
          </span>
        );
      })}
      {meta && <Badge>{meta}</Badge>}
    </span>
  );
}

function Indexing() {
  return (
    <span className={styles.indexing}>
      <RingSpinner size="sm" />
      Indexing workspace…
    </span>
  );
}

function NoResults({ query }: { query: string }) {
  return (
    <span className={styles.nothing}>
      <strong>No results for “{query}”</strong>
      Try a person name, company, campaign, or meeting title
    </span>
  );
}

/**
 * Names the categories whose source failed. The others are searched all the same, so this can
 * stand below results.
 */
function Missing({ categories }: { categories: readonly SearchCategory[] }) {
  if (categories.length === 0) return null;
  const names = categories.map((category) => CATEGORIES[category].label).join(', ');
  return <p className={styles.missing}>Could not be searched just now: {names}</p>;
}

/**
 * Each icon has a label of its own here, as no text stands beside it.
 */
function Welcome({ isLoading }: { isLoading: boolean }) {
  return (
    <div className={styles.welcome}>
      <div>
        {CATEGORY_ORDER.map((category) => {
          const { label, icon: Icon } = CATEGORIES[category];
          return <Icon key={category} size={18} aria-label={label} />;
        })}
      </div>
      <strong>Search across your entire workspace</strong>
      <p>
        {isLoading
          ? 'Indexing workspace…'
          : 'Contacts, datasets, campaigns, meetings, and routines'}
      </p>
    </div>
  );
}

function Foot({ count }: { count: number }) {
  return (
    <>
      <span>
        <kbd>↑↓</kbd> navigate
      </span>
      <span>
        <kbd>↵</kbd> open
      </span>
      <span>
        <kbd>Esc</kbd> close
      </span>
      <span className={styles.count}>{counted(count, 'result')} · ranked by relevance</span>
    </>
  );
}
