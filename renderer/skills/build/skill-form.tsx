/*
 * Draws the form for a skill and takes it through to saving. The fields live with the caller: an
 * input merges its change into them, sends the whole set up and gets it back as a prop. Around
 * that sit the draft keeper, which follows the fields and may offer an earlier draft, the version
 * history of an existing skill, a preview and a test run in chat. Saving trims the texts, stores
 * them as an update or a new skill, then has the draft forgotten and tells the caller the name.
 */
import { Check, Eye, EyeOff, History, MessageCircle } from 'lucide-react';
import { type RefObject, useEffect, useState } from 'react';
import {
  MAX_SKILL_DESCRIPTION_LENGTH,
  MAX_SKILL_NAME_LENGTH,
  SKILL_CATEGORIES,
} from '../../../bridge/skills';
import { usePassing } from '../../app/timers';
import { useUI } from '../../app/ui-state';
import { Banner, Button, ConfirmDialog, PanelHeader, TextField } from '../../ui';
import { categoryStyle } from '../category-icon';
import { InstructionRenderer } from '../instructions/instruction-renderer';
import { type KnownSkill, skillsStore } from '../store/skills-store';
import type { SkillFields } from './fields';
import styles from './skill-form.module.css';
import { StepEditor } from './step-editor';
import { withoutEmptySteps } from './steps';
import { useDraftKeeper } from './use-draft-keeper';
import { useVersions, VersionHistory } from './version-history';

interface Props {
  skill?: KnownSkill;
  fields: SkillFields;
  onChange: (fields: SkillFields) => void;
  isDirty: boolean;
  templateId?: string;
  onReset: () => void;
  onBack: () => void;
  onSaved: (name: string) => void;
  forgetDraft: RefObject<() => void>;
}

/** Everything that makes up a skill, in the user's hands. */
export function SkillForm({ skill, fields, onChange, isDirty, templateId, ...props }: Props) {
  const { onReset, onBack, onSaved, forgetDraft } = props;
  const [error, setError] = useState('');
  const [isSaving, setIsSaving] = useState(false);
  // Open at first when a skill is edited, closed for a new one; even when open, the section below
  // waits until there are instructions to show.
  const [isPreviewed, setIsPreviewed] = useState(skill !== undefined);
  const [isResetting, setIsResetting] = useState(false);
  const versions = useVersions(skill);
  const [isHistoryOpen, setIsHistoryOpen] = useState(false);
  // New skills share the key 'new', so there is one such draft at a time; an existing skill has
  // its own under its id.
  const draft = useDraftKeeper(skill?.id ?? 'new', { fields, isDirty, templateId });
  // Hands the caller the current forget through its ref, again whenever that function changes, so
  // the caller can drop the draft without a render of its own.
  useEffect(() => {
    forgetDraft.current = draft.forget;
  }, [forgetDraft, draft.forget]);

  // Spreads over the fields of this render, so two calls in one event would lose the first change;
  // put several changes into one call.
  const set = (changes: Partial<SkillFields>) => onChange({ ...fields, ...changes });
  const isComplete = Boolean(fields.name.trim() && fields.instructions.trim());

  const save = async () => {
    setIsSaving(true);
    setError('');
    const name = fields.name.trim();
    const description = fields.description.trim();
    // Steps left empty are dropped here and not while typing, when they may still be waiting for
    // text: '1. A', '2. ', '3. B' is saved as '1. A', '2. B'.
    const prompt = withoutEmptySteps(fields.instructions).trim();
    const { category } = fields;
    // The same text is called prompt in an update and instructions in a create.
    const result = await (skill
      ? skillsStore.update({ id: skill.id, name, description, category, prompt })
      : skillsStore.create({ name, description, category, instructions: prompt }));
    // Comes before the check, so after a failure the button works again, with the fields and the
    // draft untouched.
    setIsSaving(false);
    if (!result.success) {
      return setError(result.error || `Failed to ${skill ? 'update' : 'create'} skill`);
    }
    // Needs to come before onSaved, which may close the form, or the saved text could come back as
    // an unsaved draft. An earlier draft still on offer is kept.
    draft.forget();
    onSaved(name);
  };

  return (
    <div className={styles.form}>
      <PanelHeader
        title={skill ? 'Edit skill' : 'New skill'}
        onBack={onBack}
        backLabel={skill ? 'Back' : 'Templates'}
      >
        {versions.length > 0 && (
          <Button
            variant="ghost"
            size="sm"
            aria-expanded={isHistoryOpen}
            onClick={() => setIsHistoryOpen(!isHistoryOpen)}
          >
            <History size={14} aria-hidden />
            Version History ({versions.length})
          </Button>
        )}
      </PanelHeader>
      <div className={styles.page}>
        <div className={styles.fields}>
          {skill && isHistoryOpen && (
            <VersionHistory
              skill={skill}
              versions={versions}
              onClose={() => setIsHistoryOpen(false)}
              onError={setError}
            />
          )}
          {draft.offer && (
            <Banner
              tone="info"
              action={
                <span className={styles.choice}>
                  <Button size="sm" variant="ghost" onClick={draft.discard}>
                    Discard
                  </Button>
                  <Button
                    size="sm"
                    onClick={() => {
                      // The draft goes into the fields first, and accept then ends the offer; from
                      // there the keeper treats it as the form's own writing.
                      if (draft.offer) onChange(draft.offer);
                      draft.accept();
                    }}
                  >
                    Restore
                  </Button>
                </span>
              }
            >
              Restore unsaved draft?
            </Banner>
          )}
          <TextField
            label="Name"
            autoFocus={!skill}
            placeholder="My Skill"
            maxLength={MAX_SKILL_NAME_LENGTH}
            value={fields.name}
            onChange={(name) => set({ name })}
          />
          <TextField
            label="Description"
            placeholder="One sentence — what does this skill do?"
            maxLength={MAX_SKILL_DESCRIPTION_LENGTH}
            value={fields.description}
            onChange={(description) => set({ description })}
          />
          <CategoryChoice value={fields.category} onChange={(category) => set({ category })} />
          <StepEditor
            value={fields.instructions}
            onChange={(instructions) => set({ instructions })}
          >
            <Button
              variant="link"
              size="sm"
              aria-label={isPreviewed ? 'Hide Preview' : 'Show Preview'}
              onClick={() => setIsPreviewed(!isPreviewed)}
            >
              {isPreviewed ? <EyeOff size={13} aria-hidden /> : <Eye size={13} aria-hidden />}
              {isPreviewed ? 'Hide Preview' : 'Preview'}
            </Button>
          </StepEditor>
        </div>
        {isPreviewed && fields.instructions.trim() && (
          <section className={styles.preview} aria-label="Preview">
            <h2>Preview</h2>
            <InstructionRenderer instructions={fields.instructions} />
          </section>
        )}
      </div>
      <footer className={styles.bar}>
        {error && (
          <Banner tone="error" className={styles.error}>
            {error}
          </Banner>
        )}
        <TestRun skill={skill} fields={fields} />
        {isDirty && (
          <Button variant="ghost" onClick={() => setIsResetting(true)}>
            Reset
          </Button>
        )}
        <span className={styles.gap} />
        <Button onClick={onBack}>Cancel</Button>
        <Button
          variant="primary"
          disabled={!isComplete}
          busy={isSaving && 'Saving...'}
          onClick={() => void save()}
        >
          {skill ? 'Save Changes' : 'Create Skill'}
        </Button>
      </footer>
      <ConfirmDialog
        open={isResetting}
        title="Reset Form"
        confirmLabel="Confirm"
        danger
        onCancel={() => setIsResetting(false)}
        onConfirm={() => {
          setIsResetting(false);
          onReset();
        }}
      >
        This will discard all unsaved changes.
      </ConfirmDialog>
    </div>
  );
}

interface CategoryProps {
  value: SkillFields['category'];
  onChange: (category: SkillFields['category']) => void;
}

/**
 * Radio buttons of one name form a group, so the browser gives them arrow keys and one tab stop;
 * which of them is checked comes from value alone.
 */
function CategoryChoice({ value, onChange }: CategoryProps) {
  return (
    <fieldset className={styles.categories}>
      <legend>Category</legend>
      {SKILL_CATEGORIES.map((category) => (
        <label key={category} style={categoryStyle(category)}>
          <input
            type="radio"
            name="category"
            checked={category === value}
            onChange={() => onChange(category)}
          />
          {category}
        </label>
      ))}
    </fieldset>
  );
}

/**
 * Two seconds, in milliseconds, handed to usePassing for the 'Sent' mark on the test button.
 */
const SENT_MS = 2000;

/** Lets the agent follow the instructions as they stand, saved or not. */
function TestRun({ skill, fields }: { skill?: KnownSkill; fields: SkillFields }) {
  const ui = useUI();
  const [isSent, setIsSent] = usePassing<boolean>(SENT_MS);
  const run = () => {
    // An edited skill goes under its stored name and id, even if the name field has been changed;
    // a new one has no id yet and is called 'Test Run'.
    const name = skill?.name ?? 'Test Run';
    // Sent just as typed: empty steps stay in, unlike in save.
    ui.sendMessage({ id: skill?.id, name, prompt: fields.instructions });
    setIsSent(true);
  };
  return (
    <Button disabled={!fields.instructions.trim()} onClick={run}>
      {isSent ? <Check size={14} aria-hidden /> : <MessageCircle size={14} aria-hidden />}
      {isSent ? 'Sent' : 'Test in Chat'}
    </Button>
  );
}
