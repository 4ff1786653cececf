import { memo, useId, useState } from 'react';
import { BlockSplitter, hasDefinitions } from './block-splitter';
import { elementsOf } from './elements';
import styles from './markdown.module.css';
import { parseMarkdown } from './parse';
import { isTangled, PlainOnFailure, PlainText } from './plain-text';
import { settleTail } from './settle-tail';
import { useArrivingText } from './use-arriving-text';

interface Props {
  text: string;
  /** More of the text is still to come. */
  isGrowing?: boolean;
  /** A text that was stopped stands still at once. */
  isStopped?: boolean;
}

/** An agent's text, set. One that is seen growing draws only its last block again. */
export function Markdown({ text, isGrowing = false, isStopped = false }: Props) {
  const [isOld] = useState(!isGrowing);
  return isOld ? (
    <div className={styles.markdown}>
      <Part blocks={[text]} />
    </div>
  ) : (
    <GrowingMarkdown text={text} isGrowing={isGrowing} isStopped={isStopped} />
  );
}

/** Blocks stand in parts, so that a long text has few things to look through for changes. */
const PART = 20;

function GrowingMarkdown({ text, isGrowing, isStopped }: Required<Props>) {
  const arrived = useArrivingText(text);
  const shown = isStopped ? text : arrived;
  const [splitter] = useState(() => new BlockSplitter());
  const isUnfinished = isGrowing || shown !== text;
  const isWhole = !isUnfinished && hasDefinitions(text);
  const blocks = isWhole ? [text] : [...splitter.split(shown)];
  if (isUnfinished) blocks.push(settleTail(blocks.pop() ?? ''));

  const parts = Array.from({ length: Math.ceil(blocks.length / PART) }, (_, index) =>
    blocks.slice(index * PART, (index + 1) * PART),
  );
  return (
    <div className={styles.markdown} data-growing={isUnfinished || undefined}>
      {parts.map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: parts only ever follow at the end
        <Part key={index} blocks={part} />
      ))}
    </div>
  );
}

const Part = memo(
  function Part({ blocks }: { blocks: readonly string[] }) {
    return (
      <div className={styles.part}>
        {blocks.map((block, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: blocks only ever follow at the end
          <Block key={index} text={block} />
        ))}
      </div>
    );
  },
  ({ blocks: before }, { blocks: now }) =>
    before.length === now.length && before.every((block, index) => block === now[index]),
);

const Block = memo(function Block({ text }: { text: string }) {
  if (isTangled(text)) return <PlainText>{text}</PlainText>;
  return (
    <PlainOnFailure text={text}>
      <Elements text={text} />
    </PlainOnFailure>
  );
});

function Elements({ text }: { text: string }) {
  // Every reply counts its footnotes from 1: each leads to its own.
  return elementsOf(parseMarkdown(text), useId());
}
