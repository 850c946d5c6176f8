import type { LocalizedText } from "../../../core/i18n/localize";
import { bilingual } from "../../../core/i18n/localizedText";
import type { GroupDetails } from "../../../core/social/groupRecords";
import type { GlyphName } from "../../ui/icons/glyphs";
import type { GroupSettingsKey } from "../workflow/groupSettingsSwitch";

export interface GroupSwitch {
  readonly key: GroupSettingsKey;
  readonly icon: GlyphName;
  readonly title: LocalizedText;
  readonly isOn: (details: GroupDetails) => boolean;
  /** What is asked before it is turned on or off. */
  readonly question: (turnsOn: boolean) => GroupSwitchQuestion;
}

export interface GroupSwitchQuestion {
  readonly title: LocalizedText;
  /** Parts of the text, put together as they stand. */
  readonly message: readonly LocalizedText[];
  readonly isDestructive: boolean;
}

const ON = bilingual("已开启", "Enabled");
const OFF = bilingual("未开启", "Disabled");

const flag = (
  key: "disableGroupFriendRequests" | "hideMemberList",
  icon: GlyphName,
  title: LocalizedText,
): GroupSwitch => ({
  key,
  icon,
  title,
  isOn: (details) => details[key] === true,
  question: (turnsOn) => ({
    title,
    message: turnsOn ? [OFF, ON] : [ON, OFF],
    isDestructive: false,
  }),
});

export const GROUP_SWITCHES: readonly GroupSwitch[] = [
  {
    key: "groupMute",
    icon: "blocked",
    title: bilingual("全员禁言", "Group-wide Mute"),
    isOn: ({ status }) => status === "muted",
    question: (turnsOn) =>
      turnsOn
        ? {
            title: bilingual("开启全员禁言", "Enable Group-wide Mute"),
            message: [
              bilingual(
                "普通成员将无法发送群消息；个人禁言仍按原规则生效。",
                "Regular members will be unable to send group messages. Personal mute restrictions still apply.",
              ),
            ],
            isDestructive: true,
          }
        : {
            title: bilingual("解除全员禁言", "Disable Group-wide Mute"),
            message: [
              bilingual(
                "解除全员禁言后，仍被个人禁言的成员暂时不能发送。",
                "Members with personal mute restrictions will remain unable to send messages.",
              ),
            ],
            isDestructive: false,
          },
  },
  flag(
    "disableGroupFriendRequests",
    "user-plus",
    bilingual("禁止从本群添加好友", "Prevent adding friends from this group"),
  ),
  flag("hideMemberList", "group", bilingual("隐藏群成员列表", "Hide member list")),
];
