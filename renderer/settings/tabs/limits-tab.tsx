import { QueryView, SwitchRow } from '../../ui';
import { DraftField } from '../draft-field';
import { Group, Pair } from '../group';
import { type OutreachSettings, useOutreachSettings } from '../outreach-settings';
import { SettingSwitch } from '../setting-switch';
import { ReportBanner, useReport } from '../use-report';

export function LimitsTab() {
  const { report, fail, clear } = useReport();
  const { settings, change } = useOutreachSettings(fail);
  return (
    <QueryView query={settings}>
      {(current) => (
        <Limits
          current={current}
          onChange={(patch) => {
            clear();
            void change(patch);
          }}
          report={<ReportBanner report={report} />}
        />
      )}
    </QueryView>
  );
}

interface Props {
  current: OutreachSettings;
  onChange: (patch: Partial<OutreachSettings>) => void;
  report: React.ReactNode;
}

function Limits({ current, onChange, report }: Props) {
  return (
    <>
      {report}
      <Group title="Daily Caps">
        <Pair>
          <DraftField
            label="LinkedIn"
            hint="50-100 recommended"
            type="number"
            value={current.linkedinDailyLimit}
            parse={wholeNumber}
            emptied={0}
            onSave={(linkedinDailyLimit) => onChange({ linkedinDailyLimit })}
          />
          <DraftField
            label="Emails"
            hint="50-200 recommended"
            type="number"
            value={current.emailDailyLimit}
            parse={wholeNumber}
            emptied={0}
            onSave={(emailDailyLimit) => onChange({ emailDailyLimit })}
          />
        </Pair>
        <SettingSwitch
          name="pauseOnRateLimit"
          label="Auto-pause on rate limits"
          hint="Stop automatically if a platform blocks activity"
        />
      </Group>
      <Group title="Schedule">
        <SwitchRow
          label="Working hours only"
          hint="Only run outreach during business hours"
          checked={current.workingHoursOnly}
          onChange={(workingHoursOnly) => onChange({ workingHoursOnly })}
        />
        {current.workingHoursOnly && (
          <Pair>
            <DraftField
              label="Start"
              type="time"
              value={current.workingHoursStart}
              parse={time}
              onSave={(workingHoursStart) => onChange({ workingHoursStart })}
            />
            <DraftField
              label="End"
              type="time"
              value={current.workingHoursEnd}
              parse={time}
              onSave={(workingHoursEnd) => onChange({ workingHoursEnd })}
            />
          </Pair>
        )}
      </Group>
    </>
  );
}

const LARGEST = 100_000;

const wholeNumber = (text: string) => {
  const number = Number.parseInt(text, 10);
  return number >= 0 ? Math.min(number, LARGEST) : undefined;
};

const time = (text: string) => text || undefined;
