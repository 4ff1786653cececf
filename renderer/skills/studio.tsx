/*
 * Shows the skills panel with its three tabs and turns what the user does there into calls on the
 * shared `skillsStore`. The list comes back through `useSkills`, while the outcome of a call goes
 * through `tell` or `tellImport` into one notice above the tabs. Closing the panel, choosing a tab
 * and following a link to a tab all pass through `useGuard`, which holds the move back while the
 * form is dirty. `show` does the actual move and clears the edited skill and the notice, so
 * whatever sets either must do so after it.
 */
import { X } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { NO_FILE_SELECTED, SAVE_CANCELLED } from '../../bridge/dialog';
import type { Done } from '../../bridge/results';
import { getSkillShortcut } from '../../bridge/shared/running-skill';
import type { SkillImportResult } from '../../bridge/skills';
import { usePassing } from '../app/timers';
import { useUI, useUIState } from '../app/ui-state';
import { Banner, ConfirmDialog, IconButton, PanelHeader, Tabs } from '../ui';
import { Browse } from './browse/browse';
import type { SkillActions } from './browse/skill-actions';
import { Builder } from './build/builder';
import { filterSkills, type SkillFilter } from './store/skill-list';
import { type KnownSkill, skillsStore } from './store/skills-store';
import { useSkills } from './store/use-skills';
import styles from './studio.module.css';

/**
 * `as const` keeps the ids as literals, so `Tab` follows from this list.
 */
const TABS = [
  { id: 'browse', label: 'Browse' },
  { id: 'build', label: 'Build' },
  { id: 'scheduled', label: 'Scheduled' },
] as const;
type Tab = (typeof TABS)[number]['id'];

interface Notice {
  tone: 'success' | 'warning' | 'error';
  text: string;
}

/** Good news goes by itself. */
const NOTICE_MS = 6_000;

interface Props {
  /** What runs by itself, under its own tab. */
  scheduled: ReactNode;
}

/** Where skills are found, made, changed and put on a schedule. */
export function SkillsStudio({ scheduled }: Props) {
  const ui = useUI();
  const state = useSkills();
  const [filter, setFilter] = useState<SkillFilter>({
    search: '',
    category: 'All',
    sortOrder: 'default',
  });
  const found = filterSkills(state.skills ?? [], filter);
  const [tab, setTab] = useState<Tab>('browse');
  // Undefined stands for a new skill. It is also the Builder's key, so another id mounts a fresh
  // form instead of carrying over the fields of the last.
  const [editedId, setEditedId] = useState<string>();
  const [notice, showNotice] = usePassing<Notice>(NOTICE_MS);
  // Warnings and errors get an endless time and stay until they are dismissed, replaced or cleared
  // by `show`.
  const setNotice = (next?: Notice) =>
    showNotice(next, next?.tone === 'success' ? NOTICE_MS : Number.POSITIVE_INFINITY);
  const guard = useGuard();
  // A ref and not state, because it changes at once: a second press before the next render already
  // sees it and makes no second copy.
  const isCopying = useRef(false);

  // Moves without asking. A caller that might leave unsaved changes has to wrap it in
  // `guard.leave`.
  const show = (next: Tab) => {
    setTab(next);
    setEditedId(undefined);
    setNotice(undefined);
  };
  const edit = (id: string) => {
    // Must come before `setEditedId`, since `show` resets the id and the Builder would open empty.
    show('build');
    setEditedId(id);
  };
  useRequestedTab((next) => guard.leave(() => show(next)));

  const tell = (result: Done, success: string) => {
    if (result.success) setNotice({ tone: 'success', text: success });
    else if (![SAVE_CANCELLED, NO_FILE_SELECTED].includes(result.error))
      setNotice({ tone: 'error', text: result.error });
  };
  const actions: SkillActions = {
    onRun: (skill) => ui.sendMessage(skill),
    onEdit: (skill) => edit(skill.id),
    async onCopy(skill) {
      if (isCopying.current) return;
      isCopying.current = true;
      const copy = await skillsStore.copy(skill);
      // The store answers failures instead of throwing them, so this line is reached after a
      // failed copy too and the next one is not blocked.
      isCopying.current = false;
      // The store has reloaded the list before it answers, so the Builder can look the copy up by
      // its id.
      if (copy.success) edit(copy.data.id);
      else tell(copy, '');
    },
    async onDelete(skill) {
      // Has to be asked before the delete, as the schedule goes with the skill. If the routines
      // can't be read the answer is false, and the notice just says "deleted".
      const wasScheduled = await skillsStore.isScheduled(skill.id);
      const end = wasScheduled ? 'deleted, and no longer runs on its schedule' : 'deleted';
      tell(await skillsStore.delete(skill.id), `“${skill.name}” was ${end}.`);
    },
    async onExport(skill) {
      tell(await skillsStore.export([skill.id]), `“${skill.name}” was exported.`);
    },
    async onSave(skill) {
      const done = await skillsStore.save(skill.id);
      // Success needs no notice, because `savedIds` changed as soon as the save began. After a
      // failure the store takes that back, and the error explains why.
      if (!done.success) tell(done, '');
    },
    async onUnsave(skill) {
      const wasScheduled = await skillsStore.isScheduled(skill.id);
      const done = await skillsStore.unsave(skill.id);
      // A skill without a schedule leaves quietly. On failure `tell` shows the error and ignores
      // the sentence given here.
      if (wasScheduled || !done.success)
        tell(done, `“${skill.name}” no longer runs on its schedule.`);
    },
  };

  return (
    <div className={styles.studio} data-demo-tour="skills-panel">
      <PanelHeader title="Skills Studio" count={state.skills && found.length}>
        <IconButton
          label="Close Skills Studio"
          onClick={() =>
            guard.leave(() => {
              show('browse');
              ui.setActiveSidebarItem('home');
            })
          }
        >
          <X />
        </IconButton>
      </PanelHeader>
      <Tabs
        ofPanel
        label="Skills Studio"
        tabs={TABS}
        value={tab}
        opensOnEnter
        onChange={(next) => guard.leave(() => show(next))}
      />
      {notice && (
        <Banner
          tone={notice.tone}
          className={styles.notice}
          action={
            <IconButton label="Dismiss" onClick={() => setNotice(undefined)}>
              <X />
            </IconButton>
          }
        >
          {notice.text}
        </Banner>
      )}
      {tab === 'browse' && (
        <Browse
          state={state}
          found={found}
          filter={filter}
          onFilter={(changes) => setFilter({ ...filter, ...changes })}
          actions={actions}
          onExportAll={async () => tell(await skillsStore.export([]), 'Your skills were exported.')}
          onImport={async () => {
            const result = await skillsStore.import();
            // An import that left some skills out still counts as a success, so `tellImport` picks
            // the tone.
            if (result.success) setNotice(tellImport(result));
            else tell(result, '');
          }}
          onBuild={() => show('build')}
          onReload={() => void skillsStore.load()}
        />
      )}
      {tab === 'build' && (
        <Builder
          key={editedId}
          skill={findSkill(state.skills, editedId)}
          onSaved={(name) => {
            // Without this, the next move would ask about changes that have just been saved.
            guard.setDirty(false);
            show('browse');
            setNotice({
              tone: 'success',
              text: `“${name}” is saved. Type ${getSkillShortcut(name)} in the chat to run it.`,
            });
          }}
          onBack={() => show('browse')}
          leave={guard.leave}
          onDirtyChange={guard.setDirty}
          forgetDraft={guard.forgetDraft}
        />
      )}
      {tab === 'scheduled' && <div className={styles.scheduled}>{scheduled}</div>}
      {guard.dialog}
    </div>
  );
}

/** Asks before the form that holds unsaved changes is left. */
function useGuard() {
  const [isDirty, setDirty] = useState(false);
  // Holds the move that waits for an answer; the dialog is open exactly while there is one.
  const [pending, setPending] = useState<() => void>();
  // Called when the user discards. It does nothing until a function is put in it.
  const forgetDraft = useRef(() => {});
  const go = (action: () => void) => {
    setDirty(false);
    action();
  };
  return {
    setDirty,
    forgetDraft,
    // The extra arrow is needed because React calls a function given to a state setter and stores
    // its result. `setPending(action)` would run the move at once, without the question.
    leave: (action: () => void) => (isDirty ? setPending(() => action) : go(action)),
    dialog: (
      <ConfirmDialog
        open={pending !== undefined}
        title="Unsaved Changes"
        confirmLabel="Discard"
        cancelLabel="Keep editing"
        danger
        onCancel={() => setPending(undefined)}
        onConfirm={() => {
          forgetDraft.current();
          setPending(undefined);
          // `pending` is still the value from this render, so clearing the state just before does
          // not lose the move.
          if (pending) go(pending);
        }}
      >
        You have unsaved changes to your skill. Discard them and leave?
      </ConfirmDialog>
    ),
  };
}

/** A link may ask for a tab, also while the studio is open. */
function useRequestedTab(open: (tab: Tab) => void) {
  const ui = useUI();
  const { skillsTab } = useUIState();
  // Keeps the callback of the latest render, which knows whether the form is dirty now. The effect
  // that updates it stands first, so it has run before a request is handled.
  const newest = useRef(open);
  useEffect(() => {
    newest.current = open;
  });
  useEffect(() => {
    if (!skillsTab) return;
    newest.current(skillsTab);
    // Forgetting the request lets a later link ask for the same tab again. It is used up even if
    // the user then decides to keep editing.
    ui.forgetSkillsTab();
  }, [skillsTab, ui]);
}

function findSkill(skills: readonly KnownSkill[] = [], wanted: string | undefined) {
  return skills.find(({ id }) => id === wanted);
}

/**
 * Two imported and one refused give "2 skills were imported. Left out: “Digest”: No prompt." when
 * that is its name and error. The full stop is added here.
 */
function tellImport({ imported, errors }: SkillImportResult): Notice {
  const stored = `${imported.length} ${imported.length === 1 ? 'skill was' : 'skills were'} imported.`;
  if (errors.length === 0) return { tone: 'success', text: stored };
  const refused = errors.map(({ name, error }) => `“${name}”: ${error}.`);
  return { tone: 'warning', text: [stored, 'Left out:', ...refused].join(' ') };
}
