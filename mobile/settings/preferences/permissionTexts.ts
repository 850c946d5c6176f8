import type { LocalizedText } from "../../../core/i18n/localize";
import { bilingual } from "../../../core/i18n/localizedText";
import { deviceFacts } from "../../../platform/deviceFacts";
import type { useNativeNotificationPermission } from "../../notifications/device/useNativeNotificationPermission";

type PermissionState = ReturnType<typeof useNativeNotificationPermission>;

const BUSY_TEXTS = {
  checking: bilingual("正在检查系统权限…", "Checking system permission…"),
  requesting: bilingual("等待系统授权结果…", "Waiting for system authorization…"),
  settings: bilingual("正在打开系统设置…", "Opening system settings…"),
};

const UNAVAILABLE = bilingual("暂不可用", "Currently unavailable");

const STATUS_TEXTS: Readonly<Record<string, LocalizedText>> = {
  granted: bilingual("已允许", "Allowed"),
  "not-requested": bilingual("尚未请求", "Not requested"),
  denied: bilingual("已拒绝", "Denied"),
  blocked: bilingual("已被系统阻止", "Blocked"),
  unavailable: UNAVAILABLE,
};

export function permissionValue(
  { busy, issue, permission }: Pick<PermissionState, "busy" | "issue" | "permission">,
  nextStep: "check" | "request" | "settings",
): LocalizedText {
  if (busy) return BUSY_TEXTS[busy];
  if (nextStep === "check" && issue) return UNAVAILABLE;
  return STATUS_TEXTS[permission?.status ?? ""] ?? bilingual("尚未确认", "Not confirmed");
}

/** What is wrong with the permission, and the way out of it. */
export function permissionMessage(
  issue: PermissionState["issue"],
  status: string | undefined,
): LocalizedText | undefined {
  switch (issue) {
    case "check-failed":
      return bilingual(
        "无法读取系统通知权限，点击权限行重试。（MOBILE-NOT-P01）",
        "System notification permission could not be checked. Tap the permission row to retry. (MOBILE-NOT-P01)",
      );
    case "request-failed":
      return bilingual(
        "系统授权未完成，请重新检查后重试。（MOBILE-NOT-P02）",
        "System authorization could not finish. Check the permission again and retry. (MOBILE-NOT-P02)",
      );
    case "settings-failed":
      return bilingual(
        "无法打开系统设置，请在设备设置中找到栎聊并检查通知。（MOBILE-NOT-P03）",
        "System settings could not open. Find Pelio Chat in your device settings and check Notifications. (MOBILE-NOT-P03)",
      );
    case "unavailable":
      return deviceFacts.phone
        ? bilingual(
            "当前环境的系统通知权限不可用，请稍后重新检查。",
            "System notification permission is unavailable in this environment. Check again later.",
          )
        : bilingual(
            "此浏览器不支持此页面的通知。",
            "This browser does not support notifications on this page.",
          );
    case "not-allowed":
      if (status === "blocked") {
        return deviceFacts.phone
          ? bilingual(
              "系统未允许通知。请在系统设置中允许后，再开启本账号的通知。",
              "Notifications are blocked by the system. Allow them in system settings before enabling notifications for this account.",
            )
          : bilingual(
              "此浏览器已阻止此页面的通知。请在浏览器的网站设置中允许。",
              "This browser blocks notifications from this page. Allow them in the browser’s settings for this website.",
            );
      }
      return bilingual(
        "尚未允许通知，账号通知偏好未更改。可以再次点击请求。",
        "Notifications were not allowed. Account preferences were kept. You can tap to request permission again.",
      );
    default:
      return undefined;
  }
}
