/*
 * Translates the numeric content type of a message into the app's group event through a fixed
 * table. The lookup changes nothing and does not throw: a type without an entry gives undefined,
 * which the caller has to handle.
 */
import type { SystemMessageEvent } from "../messages/systemMessages";
import { MessageType } from "./library/values";

/**
 * Name and announcement changes have events of their own, apart from the general
 * "group-info-updated".
 */
const GROUP_EVENTS: ReadonlyMap<number, SystemMessageEvent> = new Map([
  [MessageType.GroupCreated, "group-created"],
  [MessageType.GroupInfoSet, "group-info-updated"],
  [MessageType.MemberQuit, "group-member-left"],
  [MessageType.GroupOwnerTransferred, "group-owner-transferred"],
  [MessageType.MemberKicked, "group-member-removed"],
  [MessageType.MemberInvited, "group-members-invited"],
  [MessageType.MemberEnter, "group-member-joined"],
  [MessageType.GroupDismissed, "group-dismissed"],
  [MessageType.GroupMemberMuted, "group-member-muted"],
  [MessageType.GroupMemberCancelMuted, "group-member-unmuted"],
  [MessageType.GroupMuted, "group-muted"],
  [MessageType.GroupCancelMuted, "group-unmuted"],
  [MessageType.GroupAnnouncementUpdated, "group-announcement-updated"],
  [MessageType.GroupNameUpdated, "group-name-updated"],
]);

/** The group event that a notice in a group chat tells of. */
export function groupSystemEvent(contentType: number): SystemMessageEvent | undefined {
  return GROUP_EVENTS.get(contentType);
}
