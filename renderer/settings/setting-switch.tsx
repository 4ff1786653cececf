import { type AppSetting, useAppSettings } from '../app/app-settings';
import { SwitchRow } from '../ui';

interface Props {
  name: AppSetting;
  label: string;
  hint: string;
}

/** A setting that is kept on this machine, as a row with its switch. */
export function SettingSwitch({ name, label, hint }: Props) {
  const [settings, change] = useAppSettings();
  return (
    <SwitchRow
      label={label}
      hint={hint}
      checked={settings[name]}
      onChange={(value) => change(name, value)}
    />
  );
}
