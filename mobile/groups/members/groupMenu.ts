import type { Locale } from "../../../core/i18n/locale";
import type { ProfileMenuItem } from "../../contacts/kit/ProfileMoreMenu";

export interface GroupMenuInput {
  /** The group's details are at hand. */
  readonly known: boolean;
  readonly joined: boolean;
  /** The session can't act now, or an action runs. */
  readonly blocked: boolean;
  readonly locale: Pick<Locale, "choose">;
  readonly clearHistory: () => void;
  readonly report: () => void;
  /** Leaving or dismissing, where that is offered. */
  readonly exit: Pick<ProfileMenuItem, "label" | "disabled" | "onPress"> | undefined;
}

/** The further actions of a group's profile. */
export function groupMenu(input: GroupMenuInput): ProfileMenuItem[] {
  const { known, joined, blocked, locale, clearHistory, report, exit } = input;
  const { choose } = locale;
  const items: ProfileMenuItem[] = [];
  if (joined) {
    items.push({
      key: "clear-history",
      label: choose("清理所有历史消息", "Clear all history"),
      icon: "trash",
      danger: true,
      disabled: blocked,
      onPress: clearHistory,
    });
  }
  if (known) {
    items.push({
      key: "report",
      label: choose("举报此群组", "Report this group"),
      icon: "alert",
      danger: true,
      dividerBefore: joined,
      onPress: report,
    });
  }
  if (exit) items.push({ key: "exit-group", icon: "logout", danger: true, ...exit });
  return items;
}
