/*
 * Shows the skills as two lists, the user's own set and the rest, together with the details of the
 * selected one. The parent owns the skills and the filter; filter changes go up to it, and the
 * skills that fit come back down as `found`. The only state here is the selected id. The skill
 * behind it is looked up on each render, so the details follow an edit and close when the skill
 * drops out of `found`.
 */
import { Download, Plus, SearchX, Upload, Zap } from 'lucide-react';
import { useState } from 'react';
import { useIsWide } from '../../app/use-is-wide';
import {
  Button,
  EmptyState,
  FilterPills,
  IconButton,
  QueryView,
  SearchField,
  Select,
} from '../../ui';
import type { SkillFilter, SortOrder } from '../store/skill-list';
import type { KnownSkill, SkillsState } from '../store/skills-store';
import styles from './browse.module.css';
import type { SkillActions } from './skill-actions';
import { cardId, SkillCard } from './skill-card';
import { SkillDetail } from './skill-detail';

/**
 * The menu gets the options in this order.
 */
const SORT_ORDERS: readonly { value: SortOrder; label: string }[] = [
  { value: 'default', label: 'Default' },
  { value: 'a-z', label: 'A to Z' },
  { value: 'recently-used', label: 'Recently used' },
  { value: 'most-used', label: 'Most used' },
];

interface Props {
  state: SkillsState;
  /** Those of them that fit the filter. */
  found: readonly KnownSkill[];
  filter: SkillFilter;
  /**
   * Gets only the fields that change, such as `{ search }`, so the receiver has to keep the others
   * as they are.
   */
  onFilter: (changes: Partial<SkillFilter>) => void;
  actions: SkillActions;
  onExportAll: () => void;
  onImport: () => void;
  onBuild: () => void;
  onReload: () => void;
}

/** Every skill: the user's own set, and what there is to discover. */
export function Browse({ state, actions, onReload, ...props }: Props) {
  const { savedIds } = state;
  const [selectedId, setSelectedId] = useState<string>();
  // Clearing the id during the render, as done next, makes React render again at once. It can't
  // loop, since the condition is false as soon as the id is undefined.
  const selected = props.found.find(({ id }) => id === selectedId);
  // It was deleted, or no longer fits the filter: it doesn't come back with another one.
  if (selectedId !== undefined && !selected) setSelectedId(undefined);
  // In a wide window the details stand beside the list, so a hint fills their place while nothing
  // is selected.
  const isWide = useIsWide();
  // Puts the store's state into the shape that `QueryView` takes, with the reload in the role of
  // `refetch`.
  const query = {
    data: state.skills,
    error: state.error,
    isFetching: state.isLoading,
    refetch: onReload,
  };
  return (
    <QueryView query={query}>
      {(skills) => (
        <div className={styles.browse} data-open={selected !== undefined || undefined}>
          <SkillLists
            {...props}
            skills={skills}
            savedIds={savedIds}
            actions={actions}
            selectedId={selected?.id}
            onSelect={setSelectedId}
          />
          {selected && (
            <SkillDetail
              key={selected.id}
              skill={selected}
              isSaved={savedIds.has(selected.id)}
              isBesideList={isWide}
              onBack={() => {
                // `selected` is still the skill of this render, so its id can be used after the
                // selection is cleared.
                setSelectedId(undefined);
                focusCard(selected.id);
              }}
              actions={actions}
            />
          )}
          {isWide && !selected && (
            <EmptyState icon={Zap} title="Choose a skill to see what it does" />
          )}
        </div>
      )}
    </QueryView>
  );
}

/** Back to where the user came from, once that can be seen again. */
function focusCard(id: string): void {
  // By the next frame React has rendered without the details; a card that is still hidden couldn't
  // take the focus. If the card is gone, nothing happens.
  requestAnimationFrame(() => document.getElementById(cardId(id))?.focus());
}

/**
 * Takes the loaded skills and the saved ids in place of the whole state, so the lists needn't deal
 * with loading or errors.
 */
interface ListsProps extends Omit<Props, 'state' | 'onReload'> {
  /**
   * All skills, whatever the filter says; the lists themselves are made from `found`.
   */
  skills: readonly KnownSkill[];
  savedIds: ReadonlySet<string>;
  selectedId: string | undefined;
  onSelect: (id: string) => void;
}

function SkillLists({ skills, found, filter, onFilter, savedIds, ...props }: ListsProps) {
  const { actions, selectedId, onSelect, onBuild, onImport, onExportAll } = props;
  // Skills that the user wrote belong here without being saved; those of others only while their
  // id is among the saved ones.
  const isMine = ({ id, author }: KnownSkill) => author === 'user' || savedIds.has(id);
  const mine = found.filter(isMine);
  // The same test turned round, so each found skill lands in exactly one list and keeps its order.
  // Five found skills, of which one is the user's and two others are saved, give three and two.
  const others = found.filter((skill) => !isMine(skill));
  // Made from all skills, not the found ones: otherwise choosing one category would remove the
  // pills of the others. The set drops duplicates and keeps the order of first appearance, after
  // "All".
  const categories = new Set(['All' as const, ...skills.map(({ category }) => category)]);
  // Both lists draw their cards through this, so selection and actions work alike in them.
  const cards = (list: readonly KnownSkill[]) => (
    <ul>
      {list.map((skill) => (
        <SkillCard
          key={skill.id}
          skill={skill}
          isSaved={savedIds.has(skill.id)}
          isSelected={skill.id === selectedId}
          onSelect={() => onSelect(skill.id)}
          actions={actions}
        />
      ))}
    </ul>
  );

  return (
    <div className={styles.lists}>
      <div className={styles.controls}>
        <SearchField
          label="Search skills"
          placeholder="Search skills..."
          value={filter.search}
          onChange={(search) => onFilter({ search })}
        />
        <Select
          label="Sort skills"
          hideLabel
          value={filter.sortOrder}
          options={SORT_ORDERS}
          onChange={(sortOrder) => onFilter({ sortOrder })}
        />
        <IconButton label="Import skills" onClick={onImport}>
          <Upload />
        </IconButton>
      </div>
      <div className={styles.categories} data-demo-tour="skills-categories">
        <FilterPills
          label="Category"
          options={[...categories].map((id) => ({ id, label: id }))}
          value={filter.category}
          onChange={(category) => onFilter({ category })}
        />
      </div>
      {found.length === 0 ? (
        <NothingFound category={filter.category} onBuild={onBuild} />
      ) : (
        <>
          <section data-demo-tour="skills-my-skills" aria-labelledby="my-skills">
            <h2 id="my-skills">
              My Skills <small className={styles.count}>{mine.length}</small>
            </h2>
            {mine.length > 0 ? (
              cards(mine)
            ) : (
              <div className={styles.none}>
                <p>Add skills from Discover below, or build your own</p>
                <Button size="sm" onClick={onBuild}>
                  Build a skill
                </Button>
              </div>
            )}
          </section>
          {others.length > 0 && (
            <section data-demo-tour="skills-discover" aria-labelledby="discover-skills">
              <h2 id="discover-skills">
                Discover <small className={styles.count}>{others.length}</small>
              </h2>
              {cards(others)}
            </section>
          )}
          <button
            type="button"
            className={styles.build}
            data-demo-tour="skills-build-cta"
            aria-label="Build a custom skill"
            onClick={onBuild}
          >
            <strong>
              <Plus aria-hidden />
              Build a custom skill
            </strong>
            <small>Teach the agent a task you repeat — describe it and it builds the steps</small>
          </button>
          {found.some(({ author }) => author === 'user') && (
            <Button variant="ghost" size="sm" aria-label="Export All" onClick={onExportAll}>
              <Download size={14} aria-hidden />
              Export all skills
            </Button>
          )}
        </>
      )}
    </div>
  );
}

function NothingFound({
  category,
  onBuild,
}: {
  category: SkillFilter['category'];
  onBuild: () => void;
}) {
  // "All" is the filter's value for no category, so it gets general wording. Any other is named:
  // "Sales" would give "No sales skills yet" and "Create a Sales skill".
  const isAll = category === 'All';
  return (
    <EmptyState
      icon={SearchX}
      title={isAll ? 'No skills found' : `No ${category.toLowerCase()} skills yet`}
    >
      <Button size="sm" onClick={onBuild}>
        {isAll ? 'Create one' : `Create a ${category} skill`}
      </Button>
    </EmptyState>
  );
}
