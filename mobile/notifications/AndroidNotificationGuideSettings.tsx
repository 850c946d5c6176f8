import { deviceFacts } from "../../platform/deviceFacts";
import { systemSettings } from "../../platform/systemSettings";
import { useLocale } from "../i18n/LocaleContext";
import { Feedback } from "../ui/feedback/feedback";
import { IconBadge } from "../ui/icons/IconBadge";
import { useProduct } from "../ui/page/productContext";
import { useAction } from "../ui/page/useAction";
import { Row } from "../ui/Row";
import { asksForAutostart, openNotificationGuideSettings } from "./guideSettings";

const { phone } = deviceFacts;

/** Rows that lead to what only the system's settings can change. A browser has none of it. */
export function AndroidNotificationGuideSettings() {
  const { active } = useProduct();
  const { choose } = useLocale();
  const action = useAction();
  if (!phone) return null;
  const open = (target: "notifications" | "autostart") => () =>
    void action.run(() => openNotificationGuideSettings(systemSettings, target));
  const disabled = !active || action.busy;
  return (
    <>
      <Row
        title={choose("桌面角标", "App icon badges")}
        literalTitle
        leading={<IconBadge name="bell" glass />}
        disabled={disabled}
        onPress={open("notifications")}
      />
      {asksForAutostart(phone) ? (
        <Row
          title={choose("后台运行与自启动", "Background activity and auto-start")}
          literalTitle
          leading={<IconBadge name="settings" glass />}
          disabled={disabled}
          onPress={open("autostart")}
        />
      ) : null}
      <Feedback {...action} />
    </>
  );
}
