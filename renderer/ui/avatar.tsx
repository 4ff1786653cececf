/*
 * Draws a round of fixed size with the picture, falling back to initials worked out from the name.
 */
import { Avatar as Radix } from 'radix-ui';
import styles from './avatar.module.css';

interface Props {
  name: string;
  src?: string | null;
  /** In pixels. */
  size?: number;
}

/** A person's or company's picture, or the initials. The name itself stands beside it. */
export function Avatar({ name, src, size = 32 }: Props) {
  return (
    <Radix.Root
      className={styles.avatar}
      style={{ width: size, height: size, fontSize: Math.round(size * 0.38) }}
      aria-hidden
    >
      {src && <Radix.Image src={src} alt="" referrerPolicy="no-referrer" />}
      <Radix.Fallback>{initials(name)}</Radix.Fallback>
    </Radix.Root>
  );
}

/**
 * Takes the first and last word that hold a letter or digit: "North Pole Trading" gives "NT",
 * "support" gives "S". A name without any gives "?".
 */
function initials(name: string): string {
  const words = name.split(/[\s@._-]+/).filter((word) => /[\p{L}\p{N}]/u.test(word));
  const chosen = words.length > 1 ? [words[0]!, words.at(-1)!] : words;
  const letters = chosen.map((word) => word.match(/[\p{L}\p{N}]/u)![0]);
  return letters.join('').toUpperCase() || '?';
}
