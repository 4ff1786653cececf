/*
 * Lets the user set daily caps and working hours for outreach. LimitsTab reads and changes the
 * stored settings and turns each answer into a report; Limits draws the fields and hands every
 * change up as a patch. A field parses its text, may refuse it, and only then saves. The pause on
 * rate limits goes another way, as an app setting through SettingSwitch.
 */
import { QueryView, SwitchRow } from '../../ui';
import { DraftField } from '../draft-field';
import { Group, Pair } from '../group';
import { type OutreachSettings, useOutreachSettings } from '../outreach-settings';
import { SettingSwitch } from '../setting-switch';
import { ReportBanner, useReport } from '../use-report';

export function LimitsTab() {
  const { report, fail, settle, clear } = useReport();
  // The callback gets the patch along with the answer, so a refusal can name its field and offer
  // to send the same patch again.
  const { settings, change } = useOutreachSettings((answer, patch) => {
    // They change one at a time.
    const notDone = `${NAMES[Object.keys(patch)[0]!]} was not saved.`;
    // The sentence also says which notice is meant: it has to be the same here as in fail, or an
    // old notice would stay after the retry has worked.
    if (answer.success) settle(notDone);
    else fail(answer.error, undefined, { notDone, again: () => change(patch) });
  });
  return (
    <QueryView query={settings}>
      {(current) => (
        <Limits
          current={current}
          onChange={(patch) => {
            // An earlier failure goes as soon as something new is tried, so the banner is never
            // about an older change.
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

/**
 * Start and end are each checked against the other's current value. They are compared as text,
 * which works because a time field gives 24-hour times with leading zeros: '09:00' < '18:00'.
 * Equal times are refused.
 */
function Limits({ current, onChange, report }: Props) {
  return (
    <>
      {report}
      <Group title="Daily Caps">
        <Pair>
          <DraftField
            label="LinkedIn"
            hint="50-100 recommended"
            placeholder="Not set"
            type="number"
            value={current.linkedinDailyLimit}
            parse={dailyCap}
            emptied={null}
            onSave={(linkedinDailyLimit) => onChange({ linkedinDailyLimit })}
          />
          <DraftField
            label="Emails"
            hint="50-200 recommended"
            placeholder="Not set"
            type="number"
            value={current.emailDailyLimit}
            parse={dailyCap}
            emptied={null}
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
              refuse={(start) =>
                start < current.workingHoursEnd ? undefined : 'Has to be before the end'
              }
              onSave={(workingHoursStart) => onChange({ workingHoursStart })}
            />
            <DraftField
              label="End"
              type="time"
              value={current.workingHoursEnd}
              parse={time}
              refuse={(end) =>
                end > current.workingHoursStart ? undefined : 'Has to be after the start'
              }
              onSave={(workingHoursEnd) => onChange({ workingHoursEnd })}
            />
          </Pair>
        )}
      </Group>
    </>
  );
}

/**
 * The satisfies clause makes the compiler ask for a name whenever OutreachSettings gains a field.
 * The wider type allows the lookup by a plain string from Object.keys.
 */
const NAMES: Record<string, string> = {
  linkedinDailyLimit: 'Your daily limit for LinkedIn',
  emailDailyLimit: 'Your daily limit for e-mails',
  workingHoursOnly: 'The switch for working hours',
  workingHoursStart: 'The start of your working hours',
  workingHoursEnd: 'The end of your working hours',
} satisfies Record<keyof OutreachSettings, string>;

const LARGEST = 100_000;

/** None at all is no cap that a campaign could keep to. */
const dailyCap = (text: string) => {
  // An empty or unreadable text gives NaN, which fails the comparison below and so counts as not
  // valid, as does a negative number.
  const number = Number.parseInt(text, 10);
  // '250000' is cut to 100000, '12.7' has already become 12, and '0' turns into null, the same
  // value that emptying the field saves.
  return number >= 0 ? Math.min(number, LARGEST) || null : undefined;
};

/**
 * A cleared time field gives '', which becomes undefined and is not saved; no emptied value is set
 * for the hours.
 */
const time = (text: string) => text || undefined;
