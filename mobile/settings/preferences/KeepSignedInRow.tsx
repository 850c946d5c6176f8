import { useLocale } from "../../i18n/LocaleContext";
import { IconBadge } from "../../ui/icons/IconBadge";
import { PreferenceSwitch } from "../../ui/PreferenceSwitch";
import { Row } from "../../ui/Row";

export interface KeepSignedInRowProps {
  readonly value: boolean;
  readonly disabled: boolean;
  readonly onChange: (value: boolean) => void;
}

/** Notifications of a closed app need the device to stay signed in. */
export function KeepSignedInRow({ value, disabled, onChange }: KeepSignedInRowProps) {
  const { choose } = useLocale();
  const title = choose("保持设备登录用于通知", "Keep Device Signed In for Notifications");
  return (
    <Row
      title={title}
      literalTitle
      leading={<IconBadge name="settings" glass />}
      trailing={
        <PreferenceSwitch
          accessibilityLabel={title}
          value={value}
          disabled={disabled}
          onValueChange={onChange}
        />
      }
    />
  );
}
