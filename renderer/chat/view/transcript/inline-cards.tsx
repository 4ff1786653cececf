/*
 * Draws the structured results of a reply as cards, in the order given. Card chooses the form by
 * the card's type, which also narrows its data, and hands that to a component of its own or, for
 * code, to the CodeBlock of the markdown view. No state is kept here.
 */
import { Check, Pencil, Plus, X } from 'lucide-react';
import type { MessageCard } from '../../core';
import { CodeBlock } from '../markdown/code-block';
import styles from './inline-cards.module.css';

/** Results that come in a form of their own. */
export function InlineCards({ cards }: { cards: readonly MessageCard[] }) {
  return (
    <div className={styles.cards}>
      {cards.map((card, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the cards of a message stay as they are
        <Card key={index} card={card} />
      ))}
    </div>
  );
}

function Card({ card }: { card: MessageCard }) {
  switch (card.type) {
    case 'step_progress':
      return <StepProgressCard data={card.data} />;
    case 'file_changed':
      return <FileChangedCard data={card.data} />;
    case 'code_result': {
      const { code, label, language } = card.data;
      // The label wins over the language, and output stands in when both are missing or empty.
      return <CodeBlock language={label || language || 'output'}>{code}</CodeBlock>;
    }
    case 'summary':
      return <SummaryCard data={card.data} />;
  }
}

/**
 * Picks one card type's data out of the union, so a change to that card's shape surfaces as a type
 * error in its component.
 */
type Data<Type extends MessageCard['type']> = Extract<MessageCard, { type: Type }>['data'];

/**
 * Only done gets a check; any other status shares the empty span and is told apart by data-status.
 */
function StepProgressCard({ data: { title, steps } }: { data: Data<'step_progress'> }) {
  return (
    <section className={styles.card}>
      {title && <h3>{title}</h3>}
      <ol>
        {steps.map(({ label, status }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two steps may have one name
          <li key={index} data-status={status}>
            {status === 'done' ? <Check role="img" aria-label="Done" /> : <span />}
            {label}
          </li>
        ))}
      </ol>
    </section>
  );
}

/**
 * Keyed by a card's action. FileChangedCard destructures the entry straight away, so an action
 * without one would throw.
 */
const CHANGES = {
  created: { label: 'Created', Icon: Plus },
  modified: { label: 'Modified', Icon: Pencil },
  deleted: { label: 'Deleted', Icon: X },
};

/**
 * With 12 lines added and 0 removed, +12 is shown and the removal left out. The ternaries matter:
 * with && React would print the bare 0.
 */
function FileChangedCard({
  data: { filename, action, linesAdded, linesRemoved },
}: {
  data: Data<'file_changed'>;
}) {
  const { label, Icon } = CHANGES[action];
  return (
    <p className={styles.file} data-action={action}>
      <Icon aria-hidden />
      <code>{filename}</code>
      <strong>{label}</strong>
      {linesAdded ? <ins>+{linesAdded}</ins> : null}
      {linesRemoved ? <del>-{linesRemoved}</del> : null}
    </p>
  );
}

/**
 * The heading is drawn even for an empty title, where StepProgressCard leaves it out.
 */
function SummaryCard({ data: { title, items } }: { data: Data<'summary'> }) {
  return (
    <section className={styles.card}>
      <h3>{title}</h3>
      <dl>
        {items.map(({ label, value }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two values may have one name
          <div key={index}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}
