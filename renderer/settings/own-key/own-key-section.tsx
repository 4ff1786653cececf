import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Banner, SwitchRow } from '../../ui';
import { Group } from '../group';
import { ReportBanner, useReport } from '../use-report';
import { KeyField } from './key-field';

/** The user's own model key, which the main process keeps. The page never sees a stored one. */
export function OwnKeySection() {
  const config = useQuery({ queryKey: ['own-key'], queryFn: () => window.api.byok.getConfig() });
  const { hasKey = false, enabled = false, usingSafeStorage = true } = config.data ?? {};
  /** Switched on to enter a key, while there is none yet. */
  const [isEntering, setIsEntering] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  const { report, tell, fail, settle, clear } = useReport();

  /** Each change starts the agent anew, so there is one at a time. */
  const save = async (change: { enabled: boolean; apiKey?: string }) => {
    setIsSaving(true);
    clear();
    const answer = await window.api.byok.setConfig(change).catch(() => null);
    const notDone = change.apiKey
      ? 'Your API key was not saved.'
      : `Your own API key is still ${change.enabled ? 'off' : 'in use'}.`;
    if (answer?.success) settle(notDone);
    else
      fail(answer?.error, 'The change could not be saved. Please try again.', {
        notDone,
        again: () => save(change),
      });
    if (answer?.success && change.apiKey) tell('Key saved. Your next message uses it.');
    await config.refetch();
    setIsSaving(false);
    return answer?.success === true;
  };
  const toggle = (on: boolean) => {
    if (on && !hasKey) return setIsEntering(true);
    setIsEntering(false);
    void save({ enabled: on });
  };

  const isOn = enabled || isEntering;
  return (
    <Group title="API Keys">
      <SwitchRow
        label="Use your own API key"
        hint="Your own Anthropic key is used directly, and billed to you"
        checked={isOn}
        disabled={isSaving || config.isPending}
        onChange={toggle}
      />
      {report && (
        <div>
          <ReportBanner report={report} />
        </div>
      )}
      {isOn && !usingSafeStorage && (
        <div>
          <Banner tone="warning">
            Your system keychain is unavailable — your API key is stored with weaker encryption.
          </Banner>
        </div>
      )}
      {isOn && (
        <KeyField
          hasKey={hasKey}
          isSaving={isSaving}
          onSave={(apiKey) => save({ enabled: true, apiKey })}
        />
      )}
    </Group>
  );
}
