import { memo, useState } from 'react';
import ReactMarkdown from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { markdownUrlTransform } from './addresses';
import { BlockSplitter, hasDefinitions } from './block-splitter';
import { elements } from './elements';
import styles from './markdown.module.css';
import { settleTail } from './settle-tail';
import { useArrivingText } from './use-arriving-text';

interface Props {
  text: string;
  /** More of the text is still to come. */
  isGrowing?: boolean;
}

/** An agent's text, set. One that is seen growing draws only its last block again. */
export function Markdown({ text, isGrowing = false }: Props) {
  const [isOld] = useState(!isGrowing);
  return isOld ? (
    <div className={styles.markdown}>
      <Block text={text} />
    </div>
  ) : (
    <GrowingMarkdown text={text} isGrowing={isGrowing} />
  );
}

function GrowingMarkdown({ text, isGrowing }: Required<Props>) {
  const shown = useArrivingText(text);
  const [splitter] = useState(() => new BlockSplitter());
  const isUnfinished = isGrowing || shown !== text;
  const blocks = !isUnfinished && hasDefinitions(text) ? [text] : splitter.split(shown);

  return (
    <div className={styles.markdown} data-growing={isUnfinished || undefined}>
      {blocks.map((block, index) => (
        <Block
          // biome-ignore lint/suspicious/noArrayIndexKey: blocks only ever follow at the end
          key={index}
          text={isUnfinished && index === blocks.length - 1 ? settleTail(block) : block}
        />
      ))}
    </div>
  );
}

const PLUGINS = [remarkGfm];

const Block = memo(function Block({ text }: { text: string }) {
  return (
    <ReactMarkdown
      remarkPlugins={PLUGINS}
      components={elements}
      urlTransform={markdownUrlTransform}
    >
      {text}
    </ReactMarkdown>
  );
});
