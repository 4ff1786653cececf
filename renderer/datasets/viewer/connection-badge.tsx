/*
 * Draws a "1st" badge for a lead whom the user is connected to, as a link when the profile has a
 * web address and as a labelled image otherwise. Both forms share the same mark and description.
 */
import type { CSSProperties } from 'react';
import type { NetworkConnection } from '../../../bridge/accounts';
import { LINKEDIN_BRAND_COLOR } from '../../app/theme';
import { BrandMark } from '../../ui';
import { isWebAddress } from './cell';
import styles from './table.module.css';

/**
 * The cast is needed because CSSProperties doesn't know custom properties.
 */
const brand = { '--linkedin': LINKEDIN_BRAND_COLOR } as CSSProperties;

interface Props {
  connections: NetworkConnection[];
  tabIndex?: number;
}

/** Tells that the user knows the lead, and leads to the profile. */
export function ConnectionBadge({ connections, tabIndex }: Props) {
  // Only the first connection counts; an empty list gives empty texts, and so the badge without a
  // link.
  const { connected_on = '', linkedin_url = '' } = connections[0] ?? {};
  // Keeps the day of an ISO time: "2024-03-05T10:00:00Z" gives " (2024-03-05)", and no date adds
  // nothing.
  const since = connected_on && ` (${connected_on.slice(0, 10)})`;
  const description = `1st-degree connection on LinkedIn${since}`;
  const mark = (
    <>
      <BrandMark brand="linkedin" size={14} />
      1st
    </>
  );
  return isWebAddress(linkedin_url) ? (
    <a
      className={styles.badge}
      style={brand}
      href={linkedin_url}
      target="_blank"
      rel="noopener noreferrer"
      tabIndex={tabIndex}
      title={description}
      aria-label={`Open LinkedIn profile — ${description}`}
    >
      {mark}
    </a>
  ) : (
    <span
      className={styles.badge}
      style={brand}
      role="img"
      title={description}
      aria-label={description}
    >
      {mark}
    </span>
  );
}
