/*
 * Edits one text in two ways: as a list of boxes for steps and sub-steps, or raw in a textarea.
 * The text belongs to the caller; the list is a parsed copy of it, turned back into text with each
 * change. List edits go through change, which records the text it sends so that its return is not
 * parsed again, while raw edits go straight up and are parsed when they come back. Edits that add
 * or remove a box also ask useCaret to focus the right one once it is drawn.
 */
import { ChevronDown, ChevronUp, Plus, X } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { Button, IconButton } from '../../ui';
import number from '../step-number.module.css';
import styles from './step-editor.module.css';
import { type EditorStep, isStepList, newStep, parseSteps, serializeSteps } from './steps';

const EXAMPLE = `1. First step
2. Second step
   - A detail of it
3. Third step`;

interface Props {
  value: string;
  onChange: (text: string) => void;
  /** Stands beside the switch between the two. */
  children?: ReactNode;
}

/** A skill's instructions as a list of steps, or as the text that they are. */
export function StepEditor({ value, onChange, children }: Props) {
  const [steps, setSteps] = useState(() => parseSteps(value));
  // A text that is no list of steps opens raw, since the list would turn its lines into steps and
  // the first edit would write them back that way.
  const [isRaw, setIsRaw] = useState(() => !isStepList(value));
  /** The text as this editor last knew it: its own changes come back and must not touch the caret. */
  const [known, setKnown] = useState(value);
  // The two differ after a raw edit or a change from outside, such as a reset, but not after an
  // edit in the list. Setting known at once ends the loop: the next pass finds them equal.
  if (value !== known) {
    setKnown(value);
    setSteps(parseSteps(value));
    // Goes one way: a text that becomes a list again while being typed raw does not pull the
    // textarea away.
    if (!isStepList(value)) setIsRaw(true);
  }
  const change = (next: EditorStep[]) => {
    const text = serializeSteps(next);
    setSteps(next);
    // Must be the very text that goes to onChange; otherwise the check above would take the list's
    // own edit for a foreign one.
    setKnown(text);
    onChange(text);
  };

  return (
    <section className={styles.editor} aria-label="Instructions">
      <header>
        <h2>Instructions</h2>
        {children}
        <Button variant="link" size="sm" onClick={() => setIsRaw(!isRaw)}>
          {isRaw ? 'Visual Editor' : 'Raw Text'}
        </Button>
      </header>
      {isRaw ? (
        <RawText value={value} onChange={onChange} />
      ) : (
        <StepList steps={steps} onChange={change} />
      )}
    </section>
  );
}

function RawText({ value, onChange }: Props) {
  return (
    <>
      <textarea
        className={styles.raw}
        rows={10}
        aria-label="Instructions as text"
        placeholder={EXAMPLE}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
      <footer>
        <span>
          {isStepList(value)
            ? 'Use numbered lines (1. 2. 3.) and dashes (-) for sub-steps'
            : 'The visual editor would make a step of every line of this text'}
        </span>
        <span>{value.length} chars</span>
      </footer>
    </>
  );
}

interface ListProps {
  steps: readonly EditorStep[];
  onChange: (steps: EditorStep[]) => void;
}

function StepList({ steps, onChange }: ListProps) {
  const { list, moveCaretTo } = useCaret();
  const insert = (at: number) => {
    const step = newStep();
    onChange(steps.toSpliced(at, 0, step));
    moveCaretTo(step.id);
  };
  // Replaces the two steps from at on by the same two in reverse: with A, B, C and at 1, the
  // result is A, C, B. Step at + 1 must exist, which the conditions on the Move buttons ensure.
  const swap = (at: number) => onChange(steps.toSpliced(at, 2, steps[at + 1]!, steps[at]!));

  return (
    <>
      <ol ref={list} className={styles.steps}>
        {steps.map((step, at) => {
          const set = (changes: Partial<EditorStep>) =>
            onChange(steps.with(at, { ...step, ...changes }));
          const remove = () => {
            onChange(steps.toSpliced(at, 1));
            // Here steps is still the list before the removal. The caret goes to the step above,
            // or for the first one to the step below: of A and B, removing A leads to B.
            const near = steps[at - 1] ?? steps[at + 1];
            if (near) moveCaretTo(near.id);
          };
          // A sub-step has no id of its own, so its caret name is the step's id and its place,
          // ending in /0 for the first.
          const insertSub = (subAt: number) => {
            set({ subs: step.subs.toSpliced(subAt, 0, '') });
            moveCaretTo(`${step.id}/${subAt}`);
          };
          return (
            <li key={step.id} className={styles.step}>
              <span className={`${number.number} ${styles.number}`} aria-hidden>
                {at + 1}
              </span>
              <textarea
                data-caret={step.id}
                rows={1}
                aria-label={`Step ${at + 1}`}
                placeholder="Describe this step..."
                value={step.text}
                onChange={(event) => set({ text: event.target.value })}
                onKeyDown={(event) => {
                  // Shift+Enter is left to the textarea, which breaks the line. Backspace removes
                  // a step only when its text is empty and another step remains, so the last box
                  // cannot vanish.
                  if (isKey(event, 'Enter') && !event.shiftKey) insert(at + 1);
                  else if (isKey(event, 'Backspace') && !step.text && steps.length > 1) remove();
                  else return;
                  event.preventDefault();
                }}
              />
              <span className={styles.controls}>
                {at > 0 && (
                  <IconButton label="Move up" onClick={() => swap(at - 1)}>
                    <ChevronUp />
                  </IconButton>
                )}
                {at < steps.length - 1 && (
                  <IconButton label="Move down" onClick={() => swap(at)}>
                    <ChevronDown />
                  </IconButton>
                )}
                <IconButton label="Add sub-step" onClick={() => insertSub(step.subs.length)}>
                  <Plus />
                </IconButton>
                {steps.length > 1 && (
                  <IconButton label="Remove step" onClick={remove}>
                    <X />
                  </IconButton>
                )}
              </span>
              {step.subs.length > 0 && (
                <ul className={styles.subs}>
                  {step.subs.map((sub, subAt) => (
                    <SubStep
                      // biome-ignore lint/suspicious/noArrayIndexKey: details are told apart by place
                      key={subAt}
                      name={`Step ${at + 1}, detail ${subAt + 1}`}
                      caret={`${step.id}/${subAt}`}
                      text={sub}
                      onChange={(text) => set({ subs: step.subs.with(subAt, text) })}
                      onInsert={() => insertSub(subAt + 1)}
                      onRemove={() => {
                        set({ subs: step.subs.toSpliced(subAt, 1) });
                        moveCaretTo(subAt > 0 ? `${step.id}/${subAt - 1}` : step.id);
                      }}
                    />
                  ))}
                </ul>
              )}
            </li>
          );
        })}
      </ol>
      <Button size="sm" className={styles.add} onClick={() => insert(steps.length)}>
        <Plus size={14} aria-hidden />
        Add step
      </Button>
      <footer>
        <span>Enter to add step, Backspace on empty to remove</span>
        <span>{steps.length} steps</span>
      </footer>
    </>
  );
}

interface SubStepProps {
  name: string;
  caret: string;
  text: string;
  onChange: (text: string) => void;
  onInsert: () => void;
  onRemove: () => void;
}

function SubStep({ name, caret, text, onChange, onInsert, onRemove }: SubStepProps): ReactNode {
  return (
    <li>
      <span aria-hidden>-</span>
      <input
        data-caret={caret}
        aria-label={name}
        placeholder="Sub-step detail..."
        value={text}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={(event) => {
          // Unlike a step, the last sub-step may go too, as a step can stand without any.
          if (isKey(event, 'Enter') && !event.shiftKey) onInsert();
          else if (isKey(event, 'Backspace') && !text) onRemove();
          else return;
          event.preventDefault();
        }}
      />
      <span className={styles.controls}>
        <IconButton label="Remove sub-step" onClick={onRemove}>
          <X />
        </IconButton>
      </span>
    </li>
  );
}

/** While an input method composes a word, its keys are its own. */
function isKey(event: KeyboardEvent, key: string): boolean {
  return event.key === key && !event.nativeEvent.isComposing;
}

/** Puts the caret into a box that a change brings, as soon as that is there. */
function useCaret() {
  const list = useRef<HTMLOListElement>(null);
  const wanted = useRef<string>(undefined);
  // Has no dependency list, so it runs after each render and picks up a wish in the one that
  // brings the new box, before the browser paints.
  useLayoutEffect(() => {
    if (wanted.current === undefined) return;
    const box = list.current?.querySelector<HTMLInputElement | HTMLTextAreaElement>(
      `[data-caret="${wanted.current}"]`,
    );
    // Cleared whether or not the box was found, or each later render would pull the caret back
    // here.
    wanted.current = undefined;
    box?.focus();
    box?.setSelectionRange(box.value.length, box.value.length);
  });
  return {
    list,
    moveCaretTo: (id: string) => {
      wanted.current = id;
    },
  };
}
