/*
 * Asks for a skill, a day and a time and creates a routine from them. The skills come from a query
 * of its own, less those in `taken`, and the saved routine carries the skill's name, description
 * and prompt. The dialog closes after a success and otherwise stays open with its choices and the
 * error.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { NewRoutine, RoutineSchedule } from '../../bridge/routines';
import { accepted } from '../app/answers';
import { errorText } from '../app/friendly-errors';
import { useTellingMutation } from '../app/late-answers';
import { Banner, Button, Dialog, QueryView, Select, TextField } from '../ui';
import styles from './routines.module.css';

/**
 * The values count from Sunday as 0: Monday is (0 + 1) % 7 = 1, Saturday 6 and Sunday (6 + 1) % 7
 * = 0. They are strings, so Sunday's '0' is truthy and only the empty value means every day.
 */
const DAYS = [
  { value: '', label: 'Every day' },
  ...['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'].map(
    (day, index) => ({ value: String((index + 1) % 7), label: `Every ${day}` }),
  ),
];

interface Props {
  /** The skills that have a schedule already. */
  taken: string[];
  onClose: () => void;
}

/** Asks which skill shall run by itself, and when. */
export function ScheduleDialog({ taken, onClose }: Props) {
  const [skillId, setSkillId] = useState('');
  const [day, setDay] = useState('');
  const [time, setTime] = useState('08:00');
  // The second part of the key keeps this filtered list apart from other queries under 'skills',
  // while invalidating ['skills'] still reaches it.
  const query = useQuery({ queryKey: ['skills', 'for schedules'], queryFn: listSkills });
  const skills = (query.data ?? []).filter(({ id }) => !taken.includes(id));
  // Falls back to the first skill as long as none was chosen, or when the chosen one is no longer
  // among them. The select shows this same value, so what is saved is what is seen.
  const skill = skills.find(({ id }) => id === skillId) ?? skills[0];
  const saving = useTellingMutation({
    mutationFn: (routine: NewRoutine) => accepted(window.api.cron.create(routine)),
    notDone: ({ name }) => `“${name}” is not on the schedule.`,
  });
  const save = () => {
    // No skill is left to choose while the list loads or when it is empty; the button is disabled
    // then, too.
    if (!skill) return;
    const { id, name, description, prompt } = skill;
    const schedule: RoutineSchedule = day
      ? { type: 'weekly', dayOfWeek: Number(day), time }
      : { type: 'daily', time };
    // `skillId` ties the routine to its skill: `taken` is built from it, and `RoutineRow` removes
    // by it.
    const routine = { name, description, prompt, schedule, skillId: id };
    saving.mutate(routine, { onSuccess: onClose });
  };
  return (
    <Dialog
      open
      onClose={onClose}
      title="Schedule a skill"
      onSubmit={save}
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button
            type="submit"
            variant="primary"
            disabled={!skill || !time}
            busy={saving.isPending && 'Saving...'}
          >
            Schedule
          </Button>
        </>
      }
    >
      <QueryView
        query={query}
        isEmpty={() => skills.length === 0}
        empty={
          <p>
            Nothing is left to schedule: the other skills first need to be told what to look for.
            Skills that you build will appear here, too.
          </p>
        }
      >
        {() => (
          <div className={styles.form}>
            <Select
              label="Skill"
              value={skill?.id ?? ''}
              options={skills.map(({ id, name }) => ({ value: id, label: name }))}
              onChange={setSkillId}
            />
            <Select label="Day" value={day} options={DAYS} onChange={setDay} />
            <TextField label="Time" type="time" value={time} onChange={setTime} />
            {saving.error && <Banner tone="error">{errorText(saving.error)}</Banner>}
          </div>
        )}
      </QueryView>
    </Dialog>
  );
}

/** The user's own skills and those made for it: others first need to be told what to look for. */
async function listSkills() {
  const skills = await window.api.skills.list();
  return skills.filter(({ author, schedule }) => author === 'user' || schedule);
}
