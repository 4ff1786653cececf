/*
 * Lets the user choose goals and asks two follow-up questions about the first one chosen. The
 * goals array is the single source for the order of the tiles, their number badges and the
 * follow-up shown. Edits leave through change; nothing is stored here.
 */
import { useAutoAnimate } from '@formkit/auto-animate/react';
import { ChoicePills, TextField, toggled } from '../../ui';
import type { GoalId, OnboardingAnswers } from './answers';
import styles from './goals.module.css';
import { StepHeading } from './step';
import { GOAL_FOLLOWUPS, GOALS_DATA } from './tables';

interface Props {
  answers: OnboardingAnswers;
  change: (answers: Partial<OnboardingAnswers>) => void;
}

/** The chosen goals come first, in the order of choice; the first of them is asked about. */
export function Goals({ answers, change }: Props) {
  const { goals } = answers;
  const [grid] = useAutoAnimate<HTMLDivElement>({ duration: 240 });
  // Goals not chosen all share the place after the last chosen one, and since sorting is stable
  // they keep their order from the table. With goals ['research', 'outreach'], research gets 0,
  // outreach 1 and the other two 2, giving research, outreach, find-people, organize; the badges
  // read 1 and 2.
  const place = (id: GoalId) => (goals.includes(id) ? goals.indexOf(id) : goals.length);
  // Undefined while nothing is chosen, which hides the follow-up. Its key is the goal, so a new
  // first goal mounts fresh fields.
  const [first] = goals;
  return (
    <>
      <StepHeading title="What brings you here?">
        Pick what matters most — we'll tailor your experience.
      </StepHeading>
      <div ref={grid} className={styles.grid}>
        {GOALS_DATA.toSorted((a, b) => place(a.id) - place(b.id)).map(
          ({ id, title, desc, icon: Icon }) => (
            <button
              key={id}
              type="button"
              className={styles.goal}
              aria-pressed={goals.includes(id)}
              onClick={() => change({ goals: toggled(goals, id) })}
            >
              <Icon size={20} aria-hidden />
              <strong>{title}</strong>
              <span className={styles.text}>{desc}</span>
              {goals.includes(id) && <span className={styles.badge}>{place(id) + 1}</span>}
            </button>
          ),
        )}
      </div>
      {first && <FollowUp key={first} goal={first} answers={answers} change={change} />}
    </>
  );
}

/**
 * Works for every goal because the table names the two answers to read and write. For 'outreach'
 * the chips go to outreachChannels and the text to outreachGoal, so each goal's replies stay
 * apart.
 */
function FollowUp({ goal, answers, change }: Props & { goal: GoalId }) {
  const { chipsLabel, chips, dataChipKey, textLabel, textPlaceholder, dataTextKey } =
    GOAL_FOLLOWUPS[goal];
  const chosen = answers[dataChipKey];
  return (
    <section className={styles.followUp}>
      <h2>{GOALS_DATA.find(({ id }) => id === goal)?.title}</h2>
      <ChoicePills
        label={chipsLabel}
        options={chips}
        chosen={chosen}
        onToggle={(chip) => change({ [dataChipKey]: toggled(chosen, chip) })}
      />
      <TextField
        label={textLabel}
        placeholder={textPlaceholder}
        value={answers[dataTextKey]}
        onChange={(text) => change({ [dataTextKey]: text })}
      />
    </section>
  );
}
