/*
 * Leads the user through up to three stages: picking a template, describing a goal for AI, and
 * filling in the form. Editing an existing skill goes straight to the form. Builder owns the
 * fields; the picker and the generator hand their result up through a callback, after which
 * SkillForm edits it. What counts as a change is measured against a baseline: the skill, the
 * picked template or empty fields. That result goes both to the form and to the caller, whose
 * leave function guards the way back out of the form.
 */
import { ChevronRight, Sparkles } from 'lucide-react';
import { type RefObject, useEffect, useState } from 'react';
import { SKILL_CATEGORIES } from '../../../bridge/skills';
import { errorText } from '../../app/friendly-errors';
import { useIsHere } from '../../app/late-answers';
import { Banner, Button, PanelHeader, TextArea } from '../../ui';
import { CategoryIcon } from '../category-icon';
import type { KnownSkill } from '../store/skills-store';
import styles from './builder.module.css';
import { fieldsFrom, fieldsOf, isSame, NO_FIELDS, type SkillFields } from './fields';
import { SkillForm } from './skill-form';
import { SKILL_TEMPLATES, type SkillTemplate } from './templates';

interface Props {
  /** The skill to edit; without one a new skill is made. */
  skill?: KnownSkill;
  onSaved: (name: string) => void;
  /** The way back from a skill that was being edited. */
  onBack: () => void;
  /** Leaves the form for something else, but asks first when that would lose changes. */
  leave: (action: () => void) => void;
  onDirtyChange: (isDirty: boolean) => void;
  /** Gets the way to have the draft forgotten before the form closes. */
  forgetDraft: RefObject<() => void>;
}

/** Makes a new skill, from a template or a goal in the user's words, or changes one there is. */
export function Builder({ skill, onSaved, onBack, leave, onDirtyChange, forgetDraft }: Props) {
  const [stage, setStage] = useState<'pick' | 'generate' | 'form'>(skill ? 'form' : 'pick');
  const [fields, setFields] = useState(skill ? fieldsOf(skill) : NO_FIELDS);
  const [template, setTemplate] = useState<SkillTemplate>();
  // Remembers which version the fields were filled from. When the prop carries another one, both
  // states are set during the render and React renders again at once, before the children see the
  // old fields. Without setVersion the two would differ in each pass and the render would never
  // settle.
  const [version, setVersion] = useState(skill?.version);
  if (skill && skill.version !== version) {
    // An earlier version was restored.
    setVersion(skill.version);
    setFields(fieldsOf(skill));
  }
  // Worked out on each render, not stored. A generated draft has no template, so with any text in
  // it, it differs from the empty fields and counts as changed from the moment it opens, while a
  // freshly picked template does not.
  const baseline = skill ? fieldsOf(skill) : template ? fieldsFrom(template) : NO_FIELDS;
  const isDirty = !isSame(fields, baseline);
  useEffect(() => onDirtyChange(isDirty), [isDirty, onDirtyChange]);

  const open = (next: SkillFields) => {
    setFields(next);
    setStage('form');
  };
  const startOver = () => {
    setFields(NO_FIELDS);
    // Without this, a draft generated after going back from a template would be compared with that
    // template, and Reset would bring the template's fields.
    setTemplate(undefined);
    setStage('pick');
  };
  if (stage === 'pick') {
    return (
      <TemplatePicker
        onGenerate={() => setStage('generate')}
        onPick={(picked) => {
          // Both updates land in one render, so the form first appears with its template as
          // baseline and is not dirty.
          setTemplate(picked);
          open(fieldsFrom(picked));
        }}
      />
    );
  }
  if (stage === 'generate') {
    return <Generator onBack={() => setStage('pick')} onDraft={open} />;
  }
  return (
    <SkillForm
      skill={skill}
      fields={fields}
      onChange={setFields}
      isDirty={isDirty}
      templateId={template?.id}
      onReset={() => setFields(baseline)}
      onBack={() => leave(skill ? onBack : startOver)}
      onSaved={onSaved}
      forgetDraft={forgetDraft}
    />
  );
}

interface PickerProps {
  onGenerate: () => void;
  onPick: (template: SkillTemplate) => void;
}

function TemplatePicker({ onGenerate, onPick }: PickerProps) {
  return (
    <div className={styles.page}>
      <PanelHeader
        title="How do you want to start?"
        subtitle="Pick a template or generate with AI"
      />
      <button type="button" className={styles.generate} onClick={onGenerate}>
        <Sparkles aria-hidden />
        <span>
          <strong>Generate with AI</strong>
          <small>Describe what you want and AI builds it for you</small>
        </span>
        <ChevronRight aria-hidden />
      </button>
      <h2>Templates</h2>
      <ul className={styles.templates}>
        {SKILL_TEMPLATES.map((template) => (
          <li key={template.id}>
            <button type="button" onClick={() => onPick(template)}>
              <CategoryIcon category={template.category} size={32} />
              <span>
                <strong>{template.name}</strong>
                <small>{template.description}</small>
              </span>
              <ChevronRight aria-hidden />
            </button>
          </li>
        ))}
      </ul>
    </div>
  );
}

function Generator({ onBack, onDraft }: { onBack: () => void; onDraft: (f: SkillFields) => void }) {
  const [goal, setGoal] = useState('');
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState('');
  // An answer that comes after the user has left is nobody's any more.
  const isHere = useIsHere();

  const generate = async () => {
    // A submit with only spaces, or a second one while an answer is awaited, does nothing.
    if (!goal.trim() || isBusy) return;
    setIsBusy(true);
    setError('');
    // A rejected call is turned into the same shape as a refused one, so one check of success
    // covers both.
    const answer = await window.api.skills
      .generate(goal.trim())
      .catch((failure: Error) => ({ success: false as const, error: failure.message }));
    // Checked before any state is touched: once the generator has closed, onDraft would replace
    // fields and a stage that the user has since moved on from.
    if (!isHere.current) return;
    setIsBusy(false);
    if (!answer.success) return setError(errorText(answer.error, 'Generation failed — try again'));
    const { name, description, instructions } = answer;
    // A category that is not in the list falls back to 'Custom', since the form's radio buttons
    // offer only known ones.
    const category = SKILL_CATEGORIES.find((known) => known === answer.category) ?? 'Custom';
    onDraft({ name, description, category, instructions });
  };

  return (
    <form
      className={styles.page}
      onSubmit={(event) => {
        event.preventDefault();
        void generate();
      }}
    >
      <PanelHeader title="Generate with AI" onBack={onBack} backLabel="Templates" />
      <p className={styles.lead}>
        Describe what you want the agent to do, and AI will draft the steps for you to review.
      </p>
      <TextArea
        aria-label="What the agent should do"
        autoFocus
        rows={4}
        readOnly={isBusy}
        placeholder="e.g. Every Monday morning, scan my LinkedIn inbox for unread messages and draft replies..."
        value={goal}
        onChange={(text) => {
          setGoal(text);
          setError('');
        }}
      />
      {error && <Banner tone="error">{error}</Banner>}
      <Button
        variant="primary"
        size="lg"
        type="submit"
        disabled={!goal.trim()}
        busy={isBusy && 'Generating...'}
      >
        <Sparkles size={15} aria-hidden />
        Generate skill
      </Button>
    </form>
  );
}
