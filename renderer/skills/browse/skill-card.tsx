/*
 * Draws one skill as a list item with buttons for the common actions or, while a deletion waits
 * for confirmation, as a question in its place. Who wrote the skill and whether it is saved decide
 * the buttons: the user's own can be edited, exported and deleted, those of others added or
 * removed, and each can be run. The actions go to the callbacks with the whole skill; the only
 * state kept here is whether the question is open.
 */
import { Download, Minus, Pencil, Play, Plus, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { getSkillShortcut } from '../../../bridge/shared/running-skill';
import { Button, IconButton } from '../../ui';
import { categoryStyle } from '../category-icon';
import { sinceRun } from '../store/skill-list';
import type { KnownSkill } from '../store/skills-store';
import type { SkillActions } from './skill-actions';
import styles from './skill-card.module.css';

interface Props {
  skill: KnownSkill;
  /**
   * Chooses between adding and removing for skills of others. On the user's own it changes no
   * button and only shows the "Added" mark.
   */
  isSaved: boolean;
  isSelected: boolean;
  onSelect: () => void;
  actions: SkillActions;
}

/** The id of the button that opens a skill. */
export const cardId = (skillId: string) => `skill-${skillId}`;

/** A skill in a row, with what is done most. */
export function SkillCard({ skill, isSaved, isSelected, onSelect, actions }: Props) {
  const { name, description, category } = skill;
  // Each card has its own, so the question can be open on several cards at once.
  const [isDeleting, setIsDeleting] = useState(false);
  const isOwn = skill.author === 'user';
  // Replaces the whole item, including the button that carries `cardId`, so nothing can be focused
  // by that id while the question is open.
  if (isDeleting) {
    // Cancel takes the focus, so pressing Enter straight away keeps the skill.
    return (
      <li className={styles.question}>
        <p>Delete “{name}”?</p>
        <Button size="sm" autoFocus onClick={() => setIsDeleting(false)}>
          Cancel
        </Button>
        <Button
          size="sm"
          variant="danger"
          aria-label={`Confirm delete ${name}`}
          onClick={() => {
            // Closes the question before asking for the deletion: should the skill stay in the
            // list, its card is back to normal.
            setIsDeleting(false);
            actions.onDelete(skill);
          }}
        >
          Delete
        </Button>
      </li>
    );
  }
  // A bare "/" has no word after it to type, so the title then goes without a shortcut.
  const shortcut = getSkillShortcut(name);
  return (
    <li
      className={styles.card}
      style={categoryStyle(category)}
      data-selected={isSelected || undefined}
    >
      <span className={styles.dot} aria-hidden />
      <div className={styles.text}>
        <div className={styles.title}>
          {/* It covers the whole card; the other buttons lie above it. */}
          <button
            id={cardId(skill.id)}
            type="button"
            aria-label={`View ${name} details`}
            onClick={onSelect}
          >
            {name}
          </button>
          {shortcut !== '/' && <code>{shortcut}</code>}
        </div>
        <p>{description}</p>
        <small>
          <span className={styles.category}>{category}</span>
          {skill.featured && <span className={styles.featured}> · Featured</span>}
          {isSaved && <span className={styles.added}> · Added</span>}
          {` · ${sinceRun(skill)}`}
        </small>
      </div>
      <div className={styles.actions}>
        {isOwn && (
          <>
            <IconButton label={`Edit ${name}`} onClick={() => actions.onEdit(skill)}>
              <Pencil />
            </IconButton>
            <IconButton label={`Export ${name}`} onClick={() => actions.onExport(skill)}>
              <Download />
            </IconButton>
            <IconButton
              label={`Delete ${name}`}
              className={styles.danger}
              onClick={() => setIsDeleting(true)}
            >
              <Trash2 />
            </IconButton>
          </>
        )}
        {!isOwn && isSaved && (
          <IconButton
            label={`Remove ${name} from My Skills`}
            className={styles.danger}
            onClick={() => actions.onUnsave(skill)}
          >
            <Minus />
          </IconButton>
        )}
        <IconButton
          label={`Run ${name}`}
          className={styles.run}
          onClick={() => actions.onRun(skill)}
        >
          <Play />
        </IconButton>
        {!isOwn && !isSaved && (
          <IconButton
            label={`Add ${name} to My Skills`}
            className={styles.add}
            onClick={() => actions.onSave(skill)}
          >
            <Plus />
          </IconButton>
        )}
      </div>
    </li>
  );
}
