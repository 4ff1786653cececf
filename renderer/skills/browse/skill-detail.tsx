/*
 * Lays out one skill as a panel: a header with the way back, facts and instructions in the middle,
 * and a bar of actions below. Nothing about the skill is held here; it comes in through props, and
 * clicks hand the same skill object to a callback of actions, so a change shows once the caller
 * renders again with new props. Whether the skill is the user's own decides what the pencil does
 * and which buttons the bar has. Delete keeps a small state of its own, to ask once more before it
 * lets the deletion through.
 */
import { Download, Minus, Pencil, Play, Plus, Star, Trash2 } from 'lucide-react';
import { useRef, useState } from 'react';
import { getSkillShortcut } from '../../../bridge/shared/running-skill';
import { counted } from '../../app/words';
import { Badge, Button, IconButton, PanelHeader, useFocusInside } from '../../ui';
import { CategoryIcon, categoryStyle } from '../category-icon';
import { InstructionRenderer } from '../instructions/instruction-renderer';
import { sinceRun } from '../store/skill-list';
import type { KnownSkill } from '../store/skills-store';
import type { SkillActions } from './skill-actions';
import styles from './skill-detail.module.css';

interface Props {
  skill: KnownSkill;
  isSaved: boolean;
  /** Then no way leads back to it. */
  isBesideList: boolean;
  onBack: () => void;
  actions: SkillActions;
}

/** All there is to know of a skill, and to do with it. */
export function SkillDetail({ skill, isSaved, isBesideList, onBack, actions }: Props) {
  const { name, description, category, runCount } = skill;
  // Decides several things below: the pencil calls onEdit for a skill of one's own and onCopy for
  // any other, the fact reads Yours or Built-in, Add and Remove show only for the others, and
  // Delete only for one's own.
  const isOwn = skill.author === 'user';
  // A bare '/' counts as no shortcut, and the subtitle is then passed as false.
  const shortcut = getSkillShortcut(name);
  const view = useRef<HTMLElement>(null);
  // The section has tabIndex -1, so script can focus it though Tab passes it by. The hook is
  // switched on only when the list is not beside the detail, the same case in which the header
  // gets its way back.
  useFocusInside(view, !isBesideList);
  return (
    <section ref={view} className={styles.detail} tabIndex={-1} aria-label={name}>
      <PanelHeader
        title={name}
        subtitle={shortcut !== '/' && <code>{shortcut}</code>}
        onBack={isBesideList ? undefined : onBack}
        backLabel="Back to skills list"
      >
        <IconButton
          label={`Edit ${name}`}
          tooltipSide="left"
          onClick={() => (isOwn ? actions.onEdit(skill) : actions.onCopy(skill))}
        >
          <Pencil />
        </IconButton>
      </PanelHeader>
      <div className={styles.page}>
        <header className={styles.head} style={categoryStyle(category)}>
          <CategoryIcon category={category} size={40} />
          <div>
            {description && <p>{description}</p>}
            <div className={styles.badges}>
              <span className={styles.category}>{category}</span>
              <span className={styles.fact}>{isOwn ? 'Yours' : 'Built-in'}</span>
              {skill.featured && (
                <span className={`${styles.fact} ${styles.featured}`}>
                  <Star aria-hidden />
                  Featured
                </span>
              )}
              {isSaved && <Badge tone="accent">In My Skills</Badge>}
              <span className={styles.fact}>
                {`${counted(runCount, 'run')} · ${sinceRun(skill)}`}
              </span>
            </div>
          </div>
        </header>
        <h2>Instructions</h2>
        <div className={styles.instructions}>
          <InstructionRenderer instructions={skill.prompt} />
        </div>
      </div>
      <footer className={styles.bar}>
        <Button variant="primary" aria-label={`Run ${name}`} onClick={() => actions.onRun(skill)}>
          <Play size={13} fill="currentcolor" aria-hidden />
          Run
        </Button>
        {!isOwn && !isSaved && (
          <Button
            aria-label={`Add ${name} to My Skills`}
            className={styles.add}
            onClick={() => actions.onSave(skill)}
          >
            <Plus size={14} aria-hidden />
            Add
          </Button>
        )}
        {!isOwn && isSaved && (
          <Button
            aria-label={`Remove ${name} from My Skills`}
            onClick={() => actions.onUnsave(skill)}
          >
            <Minus size={14} aria-hidden />
            Remove
          </Button>
        )}
        <IconButton
          label={`Export ${name}`}
          tooltipSide="top"
          onClick={() => actions.onExport(skill)}
        >
          <Download />
        </IconButton>
        <span className={styles.gap} />
        {isOwn && <Delete key={skill.id} name={name} onConfirm={() => actions.onDelete(skill)} />}
      </footer>
    </section>
  );
}

/**
 * The caller gives this the skill's id as key, so going to another skill while the question is
 * open starts afresh, and Yes cannot answer for a skill that was not asked about.
 */
function Delete({ name, onConfirm }: { name: string; onConfirm: () => void }) {
  const [isAsking, setIsAsking] = useState(false);
  if (!isAsking) {
    return (
      <IconButton
        label={`Delete ${name}`}
        tooltipSide="top"
        className={styles.delete}
        onClick={() => setIsAsking(true)}
      >
        <Trash2 />
      </IconButton>
    );
  }
  return (
    <>
      <span className={styles.sure}>Are you sure?</span>
      <Button autoFocus onClick={() => setIsAsking(false)}>
        Cancel
      </Button>
      <Button
        variant="danger"
        aria-label={`Confirm delete ${name}`}
        onClick={() => {
          // The question closes before the deletion starts, so if the skill is still there
          // afterwards, the bin button is back and not a stale Yes.
          setIsAsking(false);
          onConfirm();
        }}
      >
        Yes
      </Button>
    </>
  );
}
