/*
 * Turns instructions into React elements in two stages: parseBlocks finds the blocks, then Block
 * picks the element for each, and renderInline handles bold and code within their text. Code
 * blocks skip the inline stage, so asterisks and backticks inside them appear as written. All text
 * reaches the page as React children, not as HTML.
 */
import { type ReactNode, useMemo } from 'react';
import step from '../step-number.module.css';
import { type InstructionBlock, parseBlocks } from './blocks';
import styles from './instruction-renderer.module.css';

/** A skill's instructions, laid out for reading. */
export function InstructionRenderer({ instructions }: { instructions: string }) {
  // Parsing is repeated only when the text changes, not on every render of the parent.
  const blocks = useMemo(() => parseBlocks(instructions), [instructions]);
  if (blocks.length === 0) return <p className={styles.none}>No instructions defined.</p>;
  return (
    <div className={styles.instructions}>
      {blocks.map((block, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: blocks have no names and hold no state
        <Block key={index} block={block} />
      ))}
    </div>
  );
}

function Block({ block }: { block: InstructionBlock }) {
  // There is no default case: the cases cover the whole union, and a new block type needs its own
  // one here.
  switch (block.type) {
    case 'blank':
      return <div className={styles.blank} />;
    case 'code':
      return <pre className={styles.code}>{block.lines.join('\n')}</pre>;
    case 'heading':
      // Levels 1 and 2 leave the attribute out, since React omits undefined; levels 3 and 4 set
      // it.
      return (
        <h3 className={styles.heading} data-minor={block.level > 2 || undefined}>
          {renderInline(block.text)}
        </h3>
      );
    case 'step':
      return (
        <div className={styles.step}>
          <span className={step.number}>{block.number}</span>
          <div className={styles.text}>
            {renderInline(block.text)}
            {block.subs.length > 0 && (
              <ul>
                {block.subs.map(({ marker, text }, index) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: as above
                  <li key={index}>
                    <span className={styles.marker}>{marker || '-'}</span>
                    <span>{renderInline(text)}</span>
                  </li>
                ))}
              </ul>
            )}
          </div>
        </div>
      );
    case 'bullet':
      return (
        <p className={styles.bullet}>
          <span className={styles.marker}>-</span>
          <span>{renderInline(block.text)}</span>
        </p>
      );
    case 'paragraph':
      return <p>{renderInline(block.text)}</p>;
  }
}

/** Text with its **bold** words and `code`; everything else stays as it is written. */
function renderInline(text: string): ReactNode[] {
  // The capturing group makes split keep the matches, at odd positions. Matches that touch still
  // have an empty string between them: "**a**`b`" gives "", "**a**", "", "`b`", "". An unclosed
  // mark matches nothing and stays in the plain text.
  return text.split(/(\*\*.+?\*\*|`[^`]+`)/s).map((piece, index) => {
    // Every second piece is one of the two.
    if (index % 2 === 0) return piece;
    const key = `${index}`;
    // Code loses one character at each end and bold two. The inside is not parsed again, so
    // "**`a`**" becomes bold text with its backticks showing.
    return piece.startsWith('`') ? (
      <code key={key}>{piece.slice(1, -1)}</code>
    ) : (
      <strong key={key}>{piece.slice(2, -2)}</strong>
    );
  });
}
