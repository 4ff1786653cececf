/*
 * Shows the permissions set-up inside the wizard, numbered as its last step because current and
 * total both come from the length of STEPS.
 */
import { PermissionsSetup } from '../permissions/permissions-setup';
import { StepHeading } from './step';
import { STEPS } from './wizard-flow';

export function SystemPermissions() {
  return (
    <>
      <StepHeading title="One last thing">
        These permissions let Tindral capture meetings and automate your workflow.
      </StepHeading>
      <PermissionsSetup inline stepInfo={{ current: STEPS.length, total: STEPS.length }} />
    </>
  );
}
