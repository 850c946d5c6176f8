import type { Locale } from "../../core/i18n/locale";
import type { PeerRelationship } from "../../core/social/contacts/contacts";
import type { ProfileMenuItem } from "./kit/ProfileMoreMenu";

export interface ContactMenuInput {
  readonly relationship: PeerRelationship | undefined;
  readonly isSelf: boolean;
  /** The session can't act now, or an action runs. */
  readonly blocked: boolean;
  /** The relationship has just been read back. */
  readonly confirmed: boolean;
  readonly locale: Pick<Locale, "t" | "choose">;
  readonly clearHistory: () => void;
  readonly deleteFriend: () => void;
  readonly report: () => void;
  readonly block: () => void;
  readonly unblock: () => void;
}

/** The further actions that fit how the account stands to the person. */
export function contactMenu(input: ContactMenuInput): ProfileMenuItem[] {
  const { relationship, isSelf, blocked, confirmed, locale } = input;
  const { t, choose } = locale;
  const items: ProfileMenuItem[] = [
    {
      key: "clear-history",
      label: choose("清理所有历史消息", "Clear all history"),
      icon: "trash",
      danger: true,
      disabled: blocked,
      onPress: input.clearHistory,
    },
  ];
  if (relationship?.isFriend) {
    items.push({
      key: "delete-friend",
      label: t("删除好友"),
      icon: "user",
      danger: true,
      dividerBefore: true,
      disabled: blocked || !confirmed,
      onPress: input.deleteFriend,
    });
  }
  if (!isSelf) {
    items.push({
      key: "report",
      label: choose("举报此账号", "Report this account"),
      icon: "alert",
      danger: true,
      dividerBefore: !relationship?.isFriend,
      onPress: input.report,
    });
  }
  if (relationship) {
    items.push({
      key: "block",
      label: t(relationship.isBlocked ? "移出黑名单" : "加入黑名单"),
      icon: "blocked",
      danger: true,
      disabled: blocked || !confirmed,
      onPress: relationship.isBlocked ? input.unblock : input.block,
    });
  }
  return items;
}
