/*
 * Shows the opening step of the tour as a modal dialog that moves on by itself or when its main
 * button is pressed. Both ways end in the one useAfter call: pressing the button only sets
 * isLeaving, which shortens the delay, and onNext follows from there. Skip tour calls onSkip at
 * once, without the leaving phase.
 */
import { ChevronRight } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { tindralBird } from '../../app/brand';
import { useAfter } from '../../app/timers';
import { Button } from '../../ui';
import { SectionBars } from './section-bars';
import { AUTO_PROGRESS_MS } from './tour-layout';
import { DEMO_TOUR_STEPS, type StepProps } from './tour-steps';
import styles from './welcome-hero.module.css';

/**
 * How long the screen stays up after the button is pressed, while data-leaving is true; styles
 * that react to that attribute have to finish within these 240 ms.
 */
const LEAVING_MS = 240;

/** The tour's first step: a dark window over the blurred view, in both themes. */
export function WelcomeHero({ step, index, onNext, onSkip }: StepProps) {
  // The div can take focus from code only because of its tabIndex of -1; focusing it on mount
  // brings keyboard and screen reader into the dialog.
  const screen = useRef<HTMLDivElement>(null);
  const [isLeaving, setIsLeaving] = useState(false);
  useEffect(() => screen.current?.focus(), []);
  useAfter(isLeaving ? LEAVING_MS : AUTO_PROGRESS_MS, true, onNext);
  return (
    <div
      ref={screen}
      role="dialog"
      aria-modal
      aria-label={`Tour step 1 of ${DEMO_TOUR_STEPS.length}: ${step.title}`}
      tabIndex={-1}
      className={styles.screen}
      data-leaving={isLeaving}
    >
      <div className={styles.card} data-palette="dark">
        <img src={tindralBird} alt="" />
        <h2>{step.title}</h2>
        <p>{step.description}</p>
        <ul>
          {step.bullets?.map((bullet) => (
            <li key={bullet}>{bullet}</li>
          ))}
        </ul>
        <Button variant="primary" size="lg" onClick={() => setIsLeaving(true)}>
          Get started
          <ChevronRight size={16} aria-hidden />
        </Button>
        <small>
          or press <kbd>Enter</kbd>
        </small>
        <footer>
          <SectionBars index={index} />
          <Button size="sm" variant="ghost" onClick={onSkip}>
            Skip tour
          </Button>
        </footer>
      </div>
    </div>
  );
}
