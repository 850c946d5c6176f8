import { PreferenceSwitch, type PreferenceSwitchProps } from "../ui/PreferenceSwitch";

/** The switch of the first screen. */
export function PickerSwitch(props: PreferenceSwitchProps) {
  return <PreferenceSwitch {...props} />;
}
