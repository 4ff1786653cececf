/*
 * Gives a skill category its look: an icon from a fixed table and a colour from the theme. The
 * colour travels as a CSS custom property, so the stylesheet decides where it is used.
 */
import {
  BarChart3,
  Briefcase,
  CalendarDays,
  type LucideIcon,
  Mail,
  Newspaper,
  Search,
  Sun,
  Wrench,
} from 'lucide-react';
import type { CSSProperties } from 'react';
import type { SkillCategory } from '../../bridge/skills';
import { CATEGORY_COLORS } from '../app/theme';
import styles from './category-icon.module.css';

/**
 * The Record type makes the compiler demand an icon for every category, so the lookup in
 * CategoryIcon needs no fallback.
 */
const ICONS: Record<SkillCategory, LucideIcon> = {
  Daily: Sun,
  LinkedIn: Briefcase,
  Email: Mail,
  Newsletter: Newspaper,
  Sales: BarChart3,
  Research: Search,
  Calendar: CalendarDays,
  Custom: Wrench,
};

/** Makes a category's colour known to an element's styles, as `--category`. */
export function categoryStyle(category: SkillCategory): CSSProperties {
  // The cast is needed because CSSProperties does not know custom properties.
  return { '--category': CATEGORY_COLORS[category] } as CSSProperties;
}

/** A tinted square with the category's icon. */
export function CategoryIcon({ category, size = 28 }: { category: SkillCategory; size?: number }) {
  // Capitalised because JSX takes a lowercase tag for an HTML element. At the default size of 28
  // the icon is drawn at 15, from 28 × 0.52 = 14.56.
  const Icon = ICONS[category];
  return (
    <span
      className={styles.tile}
      style={{ ...categoryStyle(category), width: size, height: size }}
      aria-hidden
    >
      <Icon size={Math.round(size * 0.52)} strokeWidth={1.8} />
    </span>
  );
}
