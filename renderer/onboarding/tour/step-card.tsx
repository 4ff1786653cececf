/*
 * Shows one step as a dialog beside its target and decides when it passes. A step without actions
 * calls onNext after AUTO_PROGRESS_MS, or CHIP_HIDE_MS after a prompt was sent; a step with
 * actions waits for a choice. The position comes from usePlace, which needs the card in the DOM to
 * know its size.
 */
import { ArrowRight, Check, ChevronLeft, ChevronRight, Lightbulb, Send } from 'lucide-react';
import {
  type CSSProperties,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useAfter } from '../../app/timers';
import { Button, IconButton } from '../../ui';
import { SectionBars } from './section-bars';
import styles from './step-card.module.css';
import { AUTO_PROGRESS_MS, placeCard } from './tour-layout';
import { DEMO_TOUR_STEPS, type StepProps } from './tour-steps';

/** How long the user sees what became of a prompt before the tour goes on. */
const CHIP_HIDE_MS = 3_000;

/** Says what the spotlight shows. */
export function StepCard(props: StepProps) {
  const { step, index, isForward, rect, onNext, onBack, onSkip, onSend, onAction } = props;
  const card = useRef<HTMLDivElement>(null);
  const place = usePlace(card, rect);
  // Never set back: DemoTour takes the card down between steps, so the next one starts with fresh
  // state.
  const [isAway, setIsAway] = useState(false);
  useAfter(isAway ? CHIP_HIDE_MS : AUTO_PROGRESS_MS, !step.actions, onNext);
  // Focus goes to the card and not to a button, so Enter means next until the user tabs to a
  // button. The tabIndex of -1 is what makes the card focusable from code.
  useEffect(() => card.current?.focus(), []);
  // Sending leaves the tour running. The card turns inert at once, so a second click can't send
  // another prompt.
  const tryOut = (prompt: string) => {
    onSend(prompt);
    setIsAway(true);
  };

  // The time bar gets the same duration as the timer, through a custom property. Inside the
  // actions, place is the button's position in the list and hides the card's place.
  return (
    <div
      ref={card}
      role="dialog"
      aria-modal
      aria-label={`Tour step ${index + 1} of ${DEMO_TOUR_STEPS.length}: ${step.title}`}
      tabIndex={-1}
      className={styles.card}
      data-size={step.size}
      data-forward={isForward}
      inert={isAway}
      style={place}
    >
      {!step.actions && (
        <div
          className={styles.time}
          style={{ '--time': `${AUTO_PROGRESS_MS}ms` } as CSSProperties}
        />
      )}
      <h2>
        <step.icon className={styles.icon} aria-hidden />
        {step.title}
      </h2>
      <p>{step.description}</p>
      {step.bullets && !step.bulletsClickable && (
        <ul className={styles.bullets}>
          {step.bullets.map((bullet) => (
            <li key={bullet}>
              <Check size={15} aria-hidden />
              {bullet}
            </li>
          ))}
        </ul>
      )}
      {step.bullets && step.bulletsClickable && (
        <div className={styles.prompts}>
          {step.bullets.map((prompt) => (
            <button key={prompt} type="button" onClick={() => tryOut(prompt)}>
              <Send size={14} aria-hidden />
              <span>{prompt}</span>
              <ArrowRight size={14} aria-hidden />
            </button>
          ))}
        </div>
      )}
      {step.tip && (
        <p className={styles.tip}>
          <Lightbulb size={16} aria-hidden />
          {step.tip}
        </p>
      )}
      {step.actions && (
        <div className={styles.actions}>
          {step.actions.map(({ label, prompt }, place) => (
            <Button
              key={label}
              size="lg"
              variant={place === 0 ? 'primary' : 'secondary'}
              onClick={() => onAction(prompt)}
            >
              {label}
              {place === 0 && <ChevronRight size={16} aria-hidden />}
            </Button>
          ))}
        </div>
      )}
      <footer>
        <SectionBars index={index} section={step.section} />
        <Button size="sm" variant="ghost" onClick={onSkip}>
          Skip
        </Button>
        <IconButton label="Back" onClick={onBack}>
          <ChevronLeft />
        </IconButton>
        {!step.actions && (
          <Button size="sm" variant="primary" onClick={onNext}>
            Next
            <ChevronRight size={14} aria-hidden />
          </Button>
        )}
      </footer>
    </div>
  );
}

/** Measured before it is painted. */
function usePlace(card: RefObject<HTMLElement | null>, rect: StepProps['rect']) {
  const [place, setPlace] = useState<CSSProperties>();
  // A state change in a layout effect is rendered before the browser paints, so the card isn't
  // seen unplaced.
  useLayoutEffect(() => {
    // Offset sizes leave CSS transforms out, so a card that is being scaled still measures at its
    // full size.
    const { offsetWidth: width, offsetHeight: height } = card.current!;
    setPlace(placeCard({ width, height }, rect, { width: innerWidth, height: innerHeight }));
  }, [card, rect]);
  return place;
}
