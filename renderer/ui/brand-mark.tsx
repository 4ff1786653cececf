/*
 * Draws a service's icon and hands its colour to the stylesheet as a CSS variable.
 */
import type { CSSProperties } from 'react';
import type { IconType } from 'react-icons';
import { FaHubspot, FaLinkedin, FaSlack, FaWhatsapp } from 'react-icons/fa6';
import { FcGoogle } from 'react-icons/fc';
import { SiGmail, SiGooglecalendar } from 'react-icons/si';
import { BRAND_COLORS } from '../app/theme';
import styles from './brand-mark.module.css';

/**
 * `satisfies` checks the icons but keeps the exact keys, from which `Brand` is made. Each key is
 * also looked up in `BRAND_COLORS`.
 */
const MARKS = {
  google: FcGoogle,
  gmail: SiGmail,
  'google-calendar': SiGooglecalendar,
  linkedin: FaLinkedin,
  whatsapp: FaWhatsapp,
  slack: FaSlack,
  hubspot: FaHubspot,
} satisfies Record<string, IconType>;

export type Brand = keyof typeof MARKS;

interface Props {
  brand: Brand;
  /** In pixels. */
  size?: number;
}

/** The sign of an outside service, in its own colour. Its name stands beside it. */
export function BrandMark({ brand, size = 20 }: Props) {
  const Mark = MARKS[brand];
  // The cast is needed because `CSSProperties` does not know custom properties.
  const style = { '--brand': BRAND_COLORS[brand] } as CSSProperties;
  return <Mark size={size} className={styles.mark} style={style} aria-hidden />;
}
