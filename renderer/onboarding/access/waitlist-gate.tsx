/*
 * Leads a user through numbered steps: the slides, a film, a form with two optional questions, and
 * a confirmation. One step number decides what is drawn, and both the main button and the Enter
 * key advance it through goOn. On the form, goOn sends the answers instead, and only a request
 * that was taken leads to the last step. The answers are held in the gate itself, not in the step,
 * so going wrong or being redrawn doesn't lose them.
 */
import { CircleCheck } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { errorText } from '../../app/friendly-errors';
import { useTellingMutation } from '../../app/late-answers';
import type { WaitlistRequest } from '../../app/rest';
import { Banner, Button, TextArea } from '../../ui';
import type { WaitlistConfig, WaitlistSlide } from './waitlist-configs';
import styles from './waitlist-gate.module.css';

/**
 * The chosen text itself is sent as willingness_to_pay; it also serves as label and key, so each
 * must be unique.
 */
const PRICING_OPTIONS = ['Free', '$10/mo', '$25/mo', '$50+/mo'];

export type Answers = Omit<WaitlistRequest, 'feature'>;

interface Props {
  config: WaitlistConfig;
  /** The user has seen the slides before. */
  skipOnboarding: boolean;
  /** Nothing is left to do but to wait. */
  hasRequested?: boolean;
  /** Fails with the reason when the request was not taken. */
  onRequestAccess: (answers: Answers) => Promise<void>;
  onComplete: () => void;
}

/** Stands where a module will be: what it does, two questions, and a place on its waiting list. */
export function WaitlistGate({
  config,
  skipOnboarding,
  hasRequested = false,
  onRequestAccess,
  onComplete,
}: Props) {
  // The step numbers below depend on its length, so skipOnboarding must not change while the gate
  // is mounted, or the current step would come to mean another page.
  const slides = skipOnboarding ? [] : config.slides;
  // With three slides, steps 0 to 2 are slides, 3 is the film, 4 the form and 5 the confirmation;
  // with none, the film is step 0.
  const [film, form, success] = [slides.length, slides.length + 1, slides.length + 2];
  // hasRequested counts only at mounting; to make a later change show, the parent has to mount the
  // gate anew, as GatedPanel does with its key.
  const [step, setStep] = useState(hasRequested ? success : 0);
  const [interest, setInterest] = useState('');
  const [price, setPrice] = useState<string>();
  const request = useTellingMutation({
    mutationFn: onRequestAccess,
    notDone: () => `You are not on the waiting list for ${config.moduleName}.`,
  });
  const gate = useRef<HTMLElement>(null);
  // With the focus on the section, Enter works before anything is clicked; the section can take it
  // because of its tabIndex of -1.
  useEffect(() => gate.current?.focus(), []);

  const submit = () => {
    // Enter in the text area gets here without the button, so a second press while the first
    // request runs has to be stopped here.
    if (request.isPending) return;
    // An unanswered question is left out altogether: spreading an empty string or undefined adds
    // no key.
    const answers = {
      ...(interest && { interest_reason: interest }),
      ...(price && { willingness_to_pay: price }),
    };
    // After a failure the step stays on the form, which shows the error above the button and lets
    // the user try again.
    request.mutate(answers, { onSuccess: () => setStep(success) });
  };
  // On the confirmation neither branch applies, so Enter does nothing there.
  const goOn = () => {
    if (step === form) submit();
    else if (step < form) setStep(step + 1);
  };
  const goOnWithEnter = (event: KeyboardEvent) => {
    const target = event.target as HTMLElement;
    // Shift+Enter still makes a new line in the text area, and an Enter that confirms a composed
    // character is not taken for an answer.
    const isOwn = event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing;
    // A focused button or link handles Enter itself; going on here too would act twice on one
    // press.
    if (!isOwn || target.closest('button, a')) return;
    // Keeps the text area from adding a line break to the answer that is being sent.
    event.preventDefault();
    goOn();
  };

  // Undefined from the film step on, which is why no slide is drawn there.
  const slide = slides[step];
  return (
    <section
      ref={gate}
      className={styles.gate}
      aria-label={config.moduleName}
      tabIndex={-1}
      onKeyDown={goOnWithEnter}
    >
      {step !== success && <Dots count={form + 1} current={step} />}
      <div key={step} className={styles.step}>
        {slide && <Slide slide={slide} />}
        {step === film && <Film config={config} />}
        {step === form && (
          <>
            <header className={styles.head}>
              <h1>Join the {config.moduleName} Waitlist</h1>
              <p>Be the first to know when {config.moduleName} launches.</p>
            </header>
            <TextArea
              label="Why are you interested? (optional)"
              placeholder="Tell us what excites you..."
              rows={3}
              autoFocus
              value={interest}
              onChange={setInterest}
            />
            <fieldset className={styles.prices}>
              <legend>What would you pay for this? (optional)</legend>
              {PRICING_OPTIONS.map((option) => (
                <button
                  key={option}
                  type="button"
                  aria-pressed={option === price}
                  onClick={() => setPrice(option === price ? undefined : option)}
                >
                  {option}
                </button>
              ))}
            </fieldset>
            {request.error && <Banner tone="error">{errorText(request.error)}</Banner>}
          </>
        )}
        {step === success && (
          <div role="status" className={styles.head}>
            <span className={styles.tile} data-tone="success">
              <CircleCheck aria-hidden />
            </span>
            <h1>You're on the list!</h1>
            <p>We'll notify you when {config.moduleName} is ready.</p>
          </div>
        )}
      </div>
      <footer className={styles.actions}>
        {step > 0 && step < form && (
          <Button size="lg" onClick={() => setStep(step - 1)}>
            Back
          </Button>
        )}
        {step === success ? (
          <Button variant="primary" size="lg" onClick={onComplete}>
            Done
          </Button>
        ) : (
          <Button
            variant="primary"
            size="lg"
            busy={request.isPending && 'Submitting...'}
            onClick={goOn}
          >
            {step === form ? 'Join Waitlist' : 'Next'}
          </Button>
        )}
      </footer>
    </section>
  );
}

/**
 * The gate passes form + 1 as count, so the dots cover the slides, the film and the form. They are
 * hidden from screen readers.
 */
function Dots({ count, current }: { count: number; current: number }) {
  return (
    <div className={styles.dots} aria-hidden>
      {Array.from({ length: count }, (_, index) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: a dot is nothing but its place
          key={index}
          data-state={index === current ? 'current' : index < current ? 'passed' : 'ahead'}
        />
      ))}
    </div>
  );
}

function Slide({ slide: { icon: Icon, tone, title, subtitle } }: { slide: WaitlistSlide }) {
  return (
    <header className={styles.head}>
      <span className={styles.tile} data-tone={tone}>
        <Icon aria-hidden />
      </span>
      <h1>{title}</h1>
      <p>{subtitle}</p>
    </header>
  );
}

/**
 * Borrows the slide's layout for name and tagline; an empty videoUrl gives the placeholder instead
 * of a frame.
 */
function Film({ config }: { config: WaitlistConfig }) {
  const { icon, moduleName, tagline, videoUrl } = config;
  return (
    <>
      <Slide slide={{ icon, tone: 'accent', title: moduleName, subtitle: tagline }} />
      {videoUrl ? (
        <iframe
          className={styles.film}
          src={videoUrl}
          title={`${moduleName} in a film`}
          allow="autoplay; encrypted-media; fullscreen"
        />
      ) : (
        <div className={styles.film}>Video coming soon</div>
      )}
    </>
  );
}
