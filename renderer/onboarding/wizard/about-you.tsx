/*
 * Asks for role, website and referral source, one below the other, as aboutLevel rises from 0 to
 * 2. It keeps no state of its own: values come from the wizard's state and every edit goes back
 * through change as a partial answer. The state's missing value decides which field carries an
 * error.
 */
import { ChoicePills, TextField } from '../../ui';
import type { OnboardingAnswers } from './answers';
import { Revealed, StepHeading } from './step';
import { REFERRAL_OPTIONS, ROLES } from './tables';
import type { WizardState } from './wizard-flow';

interface Props {
  state: WizardState;
  change: (answers: Partial<OnboardingAnswers>) => void;
}

/**
 * The keys are the values that missing can take here, so a new reason for refusing the step needs
 * its text in this table.
 */
const HINTS = {
  role: 'Choose your role to continue.',
  website: 'Company website is required to personalize your experience.',
  'valid-website': 'Enter a valid URL (e.g., yourcompany.com)',
};

export function AboutYou({ state, change }: Props) {
  const { answers, aboutLevel, missing } = state;
  const { name, role, companyWebsite, referralSource } = answers;
  // One text serves two fields: 'role' puts it under the pills, and any other reason under the
  // website. With 'valid-website' the pills get undefined and the website field gets the URL hint.
  // Pressing the pill already chosen sends null, which leaves the question open again.
  const error = missing ? HINTS[missing] : undefined;
  return (
    <>
      <StepHeading title={name ? `Hey ${name}, tell us about you` : 'Tell us about you'}>
        Helps Tindral personalize your experience.
      </StepHeading>
      <ChoicePills
        label="Your role"
        options={ROLES}
        chosen={role ? [role] : []}
        error={missing === 'role' ? error : undefined}
        onToggle={(choice) => change({ role: choice === role ? null : choice })}
      />
      {aboutLevel >= 1 && (
        <Revealed>
          <TextField
            label="Company website"
            type="url"
            placeholder="yourcompany.com"
            hint="We’ll pull context about your company automatically."
            error={missing === 'role' ? undefined : error}
            value={companyWebsite}
            onChange={(website) => change({ companyWebsite: website })}
          />
        </Revealed>
      )}
      {aboutLevel >= 2 && (
        <Revealed>
          <ChoicePills
            label="How did you hear about us?"
            options={REFERRAL_OPTIONS}
            chosen={referralSource ? [referralSource] : []}
            onToggle={(choice) =>
              change({ referralSource: choice === referralSource ? null : choice })
            }
          />
        </Revealed>
      )}
    </>
  );
}
