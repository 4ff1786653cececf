import { type KeyboardEvent, useState } from 'react';
import { getSkillShortcut } from '../../../bridge/shared/running-skill';
import { searchFor } from '../../app/words';
import { Badge, PaletteList, type PaletteRow, usePaletteList } from '../../ui';
import { CategoryIcon } from '../category-icon';
import type { KnownSkill } from '../store/skills-store';
import { useSkills } from '../store/use-skills';
import styles from './slash-menu.module.css';

const MAX_RESULTS = 6;

interface Options {
  /** What stands in the field that the menu belongs to. */
  text: string;
  isEnabled: boolean;
  onRun: (skill: KnownSkill) => void;
  /** The user wants to change the instructions before they are sent. */
  onInsert: (prompt: string) => void;
}

/**
 * Offers skills while a text begins with "/". The field keeps the focus: it takes `fieldProps` and
 * hands its keys to `onKeyDown`, which tells whether it used one.
 */
export function useSlashMenu({ text, isEnabled, onRun, onInsert }: Options) {
  const isCalled = isEnabled && text.startsWith('/');
  const [shown, setShown] = useState({ text, isDismissed: false });
  const { skills = [] } = useSkills(isCalled);
  const isOpen = isCalled && !shown.isDismissed;
  const found = isOpen ? findSkills(skills, text) : [];
  const rows = found.map(
    (skill): PaletteRow => ({
      id: skill.id,
      icon: <CategoryIcon category={skill.category} />,
      label: <Label skill={skill} />,
      end: isOwn(skill) && <Badge>yours</Badge>,
      onChoose: ({ shiftKey }) => (shiftKey ? onInsert(skill.prompt) : onRun(skill)),
    }),
  );
  const list = usePaletteList([{ id: 'skills', rows }]);
  if (text !== shown.text) {
    setShown({ text, isDismissed: shown.isDismissed && isCalled });
    list.restart();
  }

  const onKeyDown = (event: KeyboardEvent): boolean => {
    if (!isOpen || event.nativeEvent.isComposing) return false;
    if (event.key !== 'Escape') return list.onKeyDown(event);
    event.preventDefault();
    setShown({ text, isDismissed: true });
    return true;
  };
  return {
    onKeyDown,
    fieldProps: rows.length > 0 ? list.fieldProps : undefined,
    menu: rows.length > 0 && (
      <div className={styles.menu}>
        <PaletteList label="Skills" list={list} />
        <footer aria-hidden>
          <span>↑↓ navigate</span>
          <span>↵ run</span>
          <span>⇧↵ insert</span>
          <span>esc close</span>
        </footer>
      </div>
    ),
  };
}

/** The skill whose whole shortcut is typed comes first, so that Enter runs it and not its copy; then those that begin so. */
function findSkills(skills: readonly KnownSkill[], text: string): KnownSkill[] {
  const query = text.toLowerCase();
  const isFound = searchFor(query.slice(1));
  const isCalled = ({ name }: KnownSkill) =>
    getSkillShortcut(name).startsWith(query) || name.toLowerCase().startsWith(query.slice(1));
  const rank = (skill: KnownSkill) =>
    query !== '/' && getSkillShortcut(skill.name) === query.trimEnd() ? 2 : Number(isCalled(skill));
  return skills
    .filter((skill) => isCalled(skill) || isFound(skill.name, skill.description))
    .toSorted((a, b) => rank(b) - rank(a))
    .slice(0, MAX_RESULTS);
}

const isOwn = ({ author }: KnownSkill) => author === 'user';

function Label({ skill: { name, description } }: { skill: KnownSkill }) {
  const shortcut = getSkillShortcut(name);
  return (
    <span className={styles.label}>
      {/* A name without Latin letters leaves nothing to call it by. */}
      <span>{shortcut === '/' ? name : shortcut}</span>
      <small>{description}</small>
    </span>
  );
}
