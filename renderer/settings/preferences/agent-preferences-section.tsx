import { useQuery, useQueryClient } from '@tanstack/react-query';
import { RadioGroup } from 'radix-ui';
import { useState } from 'react';
import { useUI } from '../../app/ui-state';
import { Button, QueryView, Select, TextField } from '../../ui';
import { Group } from '../group';
import { ReportBanner, useReport } from '../use-report';
import {
  type AgentPreferences,
  AUTONOMY_OPTIONS,
  loadPreferences,
  roleOptions,
  savePreferences,
} from './agent-preferences';
import styles from './agent-preferences.module.css';

const KEY = ['agent-preferences'];

/** What was typed and not saved yet. It outlives the tab, so its owner is whoever shows the tabs. */
export interface PreferencesDraft {
  typed: Partial<AgentPreferences>;
  setTyped: (typed: Partial<AgentPreferences>) => void;
}

/** Whom the agent serves, and how far it may go alone. */
export function AgentPreferencesSection(draft: PreferencesDraft) {
  const { user } = useUI();
  const preferences = useQuery({
    queryKey: KEY,
    queryFn: () => loadPreferences(user.firstName),
  });
  return (
    <QueryView query={preferences}>
      {(saved) => <PreferencesForm saved={saved} {...draft} />}
    </QueryView>
  );
}

function PreferencesForm({ saved, ...draft }: PreferencesDraft & { saved: AgentPreferences }) {
  const { form, update, isDirty, isSaving, save, report } = usePreferencesForm(saved, draft);
  return (
    <>
      <Group title="Identity">
        <TextField
          label="Your name"
          hint="How the agent refers to you"
          value={form.name}
          onChange={(name) => update({ name })}
        />
        <Select
          label="Role"
          value={form.role}
          options={roleOptions(saved.role)}
          onChange={(role) => update({ role })}
        />
        <TextField
          label="Primary goal"
          hint="What you want to accomplish with the agent"
          value={form.primaryGoal}
          onChange={(primaryGoal) => update({ primaryGoal })}
        />
      </Group>
      <Group title="Autonomy">
        <RadioGroup.Root
          className={styles.levels}
          aria-label="Autonomy"
          value={form.autonomyLevel}
          onValueChange={(autonomyLevel) => update({ autonomyLevel })}
        >
          {AUTONOMY_OPTIONS.map(({ value, label, description }) => (
            <RadioGroup.Item key={value} value={value} className={styles.level}>
              <strong>{label}</strong>
              <span>{description}</span>
            </RadioGroup.Item>
          ))}
        </RadioGroup.Root>
      </Group>
      <Group title="Company">
        <TextField
          label="Company website"
          hint="Helps the agent understand your business context"
          type="url"
          value={form.companyWebsite}
          onChange={(companyWebsite) => update({ companyWebsite })}
        />
      </Group>
      <ReportBanner report={report} />
      <Button
        variant="primary"
        size="lg"
        disabled={!isDirty}
        busy={isSaving && 'Saving…'}
        onClick={() => void save()}
      >
        Save preferences
      </Button>
    </>
  );
}

const NOT_SAVED = 'What you told the agent about yourself was not saved.';

function usePreferencesForm(saved: AgentPreferences, { typed, setTyped }: PreferencesDraft) {
  const queries = useQueryClient();
  const [isSaving, setIsSaving] = useState(false);
  const { report, tell, fail, settle, clear } = useReport();
  const changed = Object.fromEntries(
    Object.entries(typed).filter(([name, text]) => text !== saved[name as keyof AgentPreferences]),
  );

  const save = async () => {
    setIsSaving(true);
    clear();
    try {
      await savePreferences(changed);
      queries.setQueryData<AgentPreferences>(KEY, (now) => now && { ...now, ...changed });
      // An empty conversation greets by them.
      void queries.invalidateQueries({ queryKey: ['persona'] });
      settle(NOT_SAVED);
      tell('Preferences saved. Your agent is up to date.');
    } catch (error) {
      fail(error, 'An unexpected error occurred.', { notDone: NOT_SAVED, again: save });
    }
    setIsSaving(false);
  };
  return {
    form: { ...saved, ...typed },
    update: (patch: Partial<AgentPreferences>) => setTyped({ ...typed, ...patch }),
    isDirty: Object.keys(changed).length > 0,
    isSaving,
    save,
    report,
  };
}
