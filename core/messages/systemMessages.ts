/*
 * Ties each system event to one fixed Chinese label, and derives the event type and its schema
 * from the same table, so a new row extends both.
 */
import { z } from "zod";

export const FRIEND_ADDED_MESSAGE_LABEL = "你们已成为好友，可以开始聊天了。";

/** The one label that each event may carry. It is translated where the message is shown. */
export const SYSTEM_MESSAGE_LABELS = {
  "friend-added": FRIEND_ADDED_MESSAGE_LABEL,
  "group-created": "群已创建",
  "group-info-updated": "群资料已更新",
  "group-member-left": "成员退出群组",
  "group-owner-transferred": "群主已变更",
  "group-member-removed": "成员已被移出群组",
  "group-members-invited": "成员已加入群组",
  "group-member-joined": "成员已加入群组",
  "group-dismissed": "群已解散",
  "group-member-muted": "成员已被禁言",
  "group-member-unmuted": "成员已解除禁言",
  "group-muted": "群已开启全员禁言",
  "group-unmuted": "群已关闭全员禁言",
  "group-announcement-updated": "群公告已更新",
  "group-name-updated": "群名称已更新",
} as const;
export type SystemMessageEvent = keyof typeof SYSTEM_MESSAGE_LABELS;

/**
 * Object.keys is typed as plain strings; the cast restores the key union and the non-empty tuple,
 * which holds while the table has a row.
 */
const events = Object.keys(SYSTEM_MESSAGE_LABELS) as [SystemMessageEvent, ...SystemMessageEvent[]];
export const SystemMessageEventSchema = z.enum(events);
