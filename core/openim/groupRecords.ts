/*
 * Converts group, settings and member records from the library's numeric codes into the app's
 * values, and group changes back into those codes. Reading goes in three steps: a wire schema
 * checks the shape, a table translates the codes, and the app's schema validates the result. A
 * status or role without a table entry throws. Presence needs two answers in order: the ids
 * checked by groupPresentUserIds become the `present` list against which groupPresence checks the
 * member records.
 */
import { z } from "zod";
import { MAX_ANNOUNCEMENT_LENGTH } from "../kernel/limits";
import {
  type GroupMember,
  type GroupMemberPresence,
  GroupMemberSchema,
  PERMANENT_GROUP_MUTE_END_MS,
} from "../social/groupMembers";
import type { UpdateGroupInfoInput } from "../social/groupOperationInputs";
import { groupAvatarFaceUrl, parseGroupAvatarFaceUrl } from "../social/groupPhotoPointer";
import { GroupReadRaceError } from "../social/groupReadRaces";
import { type GroupDetails, type GroupSummary, GroupSummarySchema } from "../social/groupRecords";
import type { OpenImServiceCalls } from "./library/calls";
import { GroupMemberRole, GroupStatus, GroupType, GroupVerification } from "./library/values";
import { shownAvatar, shownName } from "./people";

const GroupWireSchema = z.object({
  groupID: z.string().min(1),
  groupName: z.string(),
  notification: z.string(),
  ownerUserID: z.string(),
  memberCount: z.number().int().min(0),
  createTime: z.number().int(),
  groupType: z.literal(GroupType.Group),
  status: z.number().int(),
  ex: z.string(),
  faceURL: z.string().optional(),
});

/**
 * Kept apart from the group schema, so that parseGroup can read a record without these settings;
 * only parseGroupInfo requires `needVerification`.
 */
const GroupSettingsSchema = z.object({
  needVerification: z.union([z.literal(0), z.literal(1), z.literal(2)]),
  applyMemberFriend: z.union([z.literal(0), z.literal(1)]).optional(),
  lookMemberInfo: z.union([z.literal(0), z.literal(1)]).optional(),
});

const STATUSES: ReadonlyMap<number, GroupSummary["status"]> = new Map([
  [GroupStatus.Normal, "active"],
  [GroupStatus.Banned, "banned"],
  [GroupStatus.Dismissed, "dismissed"],
  [GroupStatus.Muted, "muted"],
]);

export type JoinRule = NonNullable<GroupDetails["joinRule"]>;

/**
 * The position is the wire value: 0 is "approval-required", 1 "all-approval-required" and 2
 * "direct". Reordering the list would silently change the rule of every group read.
 */
const JOIN_RULES: readonly JoinRule[] = ["approval-required", "all-approval-required", "direct"];

type GroupInfoPatch = Parameters<OpenImServiceCalls["setGroupInfo"]>[0];

export interface GroupInfo {
  group: GroupSummary;
  joinRule: JoinRule;
  disableGroupFriendRequests: boolean;
  hideMemberList: boolean;
}

/** A list of the library: it answers null for none. */
export function groupItems(list: unknown): unknown[] {
  if (list === null || list === undefined) return [];
  if (!Array.isArray(list)) throw new Error("群组列表格式不正确。");
  return list;
}

export function parseGroup(value: unknown): GroupSummary {
  const raw = GroupWireSchema.parse(value);
  const status = STATUSES.get(raw.status);
  if (!status) throw new Error("暂不支持此群组状态。");
  const avatar = parseGroupAvatarFaceUrl(raw.faceURL ?? "", raw.createTime);
  // A long announcement is cut to the limit, not refused, and an empty owner id is left out.
  return GroupSummarySchema.parse({
    id: raw.groupID,
    name: shownName(raw.groupName, raw.groupID),
    announcement: raw.notification.slice(0, MAX_ANNOUNCEMENT_LENGTH),
    ...(raw.ownerUserID !== "" && { ownerUserId: raw.ownerUserID }),
    memberCount: raw.memberCount,
    createdAtMs: raw.createTime,
    status,
    ...(avatar && { avatar }),
  });
}

export function parseJoinRule(value: unknown): JoinRule {
  // The schema lets only 0, 1 and 2 through, so the index always finds an entry; that is what the
  // cast below relies on.
  const rule = JOIN_RULES[GroupSettingsSchema.shape.needVerification.parse(value)];
  return rule as JoinRule;
}

/**
 * Must undo parseJoinRule, or a saved rule would be read back as a different one.
 */
export function sdkJoinRule(rule: JoinRule): number {
  return {
    "approval-required": GroupVerification.ApplyNeedInviteNot,
    "all-approval-required": GroupVerification.AllNeed,
    direct: GroupVerification.AllNot,
  }[rule];
}

/** `groupId`: the group that was asked for. */
export function parseGroupInfo(value: unknown, groupId?: string): GroupInfo {
  const group = parseGroup(value);
  if (groupId !== undefined && group.id !== groupId) throw new Error("群资料与当前请求不一致。");
  // Parsed from the raw value again, because `group` no longer carries the settings.
  const settings = GroupSettingsSchema.parse(value);
  // A setting that is absent compares unequal to 1 and so reads as off.
  return {
    group,
    joinRule: parseJoinRule(settings.needVerification),
    disableGroupFriendRequests: settings.applyMemberFriend === 1,
    hideMemberList: settings.lookMemberInfo === 1,
  };
}

/** Only what the input names. */
export function openImGroupInfoPatch(input: UpdateGroupInfoInput): GroupInfoPatch {
  const { name, announcement, avatar, joinRule } = input;
  const { disableGroupFriendRequests, hideMemberList } = input;
  // Undefined means "leave as it is", while false and "" are real changes. The checks are
  // therefore against undefined and not for truthiness: `hideMemberList: false` is sent as 0, and
  // an empty announcement is sent as "".
  return {
    groupID: input.groupId,
    ...(name !== undefined && { groupName: name }),
    ...(announcement !== undefined && { notification: announcement }),
    ...(avatar !== undefined && { faceURL: groupAvatarFaceUrl(avatar) }),
    ...(joinRule !== undefined && { needVerification: sdkJoinRule(joinRule) }),
    ...(disableGroupFriendRequests !== undefined && {
      applyMemberFriend: Number(disableGroupFriendRequests),
    }),
    ...(hideMemberList !== undefined && { lookMemberInfo: Number(hideMemberList) }),
  };
}

const MemberWireSchema = z.object({
  groupID: z.string().min(1),
  userID: z.string().min(1),
  nickname: z.string(),
  faceURL: z.string(),
  roleLevel: z.number().int(),
  joinTime: z.number().int(),
  muteEndTime: z.number().int(),
});

const ROLES: ReadonlyMap<number, GroupMember["role"]> = new Map([
  [GroupMemberRole.Normal, "member"],
  [GroupMemberRole.Admin, "admin"],
  [GroupMemberRole.Owner, "owner"],
]);

interface MemberReading {
  /** The nickname that was searched for; a member without one can't be a hit. */
  query?: string | undefined;
  /** How far the service's clock, by which mutes end, is ahead of this device's. */
  leadMs?: number | undefined;
}

/**
 * Reads one member and refuses a record of another group. With a non-empty `query`, a blank
 * nickname is refused too; this looks at the raw nickname, because shownName would already have
 * put the id in its place.
 */
export function parseGroupMember(
  value: unknown,
  groupId: string,
  { query, leadMs = 0 }: MemberReading = {},
): GroupMember {
  const raw = MemberWireSchema.parse(value);
  if (raw.groupID !== groupId) throw new Error("群成员不属于当前群组。");
  if (query && raw.nickname.trim() === "") {
    throw new Error("群成员不属于当前筛选范围，请重新加载。");
  }
  const role = ROLES.get(raw.roleLevel);
  if (!role) throw new Error("暂不支持此群成员角色。");
  // A mute end of 0 or less means no mute, and the key is left out.
  return GroupMemberSchema.parse({
    groupId,
    userId: raw.userID,
    displayName: shownName(raw.nickname, raw.userID),
    ...shownAvatar(raw.faceURL),
    role,
    joinedAtMs: raw.joinTime,
    ...(raw.muteEndTime > 0 && { muteUntilMs: ownMuteEnd(raw.muteEndTime, leadMs) }),
  });
}

function ownMuteEnd(endMs: number, leadMs: number): number {
  // With a service clock 2000 ms ahead, an end of 10000 becomes 8000 on this device. The permanent
  // end is a marker recognised by its exact value, so shifting it would turn it into an ordinary
  // date.
  return endMs === PERMANENT_GROUP_MUTE_END_MS ? endMs : endMs - leadMs;
}

/** Which of the requested people are in the group. */
export function groupPresentUserIds(value: unknown, requested: readonly string[]): string[] {
  // Null is read as nobody present.
  const present = z.array(z.string().min(1)).parse(value ?? []);
  const isAsked = present.every((id) => requested.includes(id));
  if (!isAsked || new Set(present).size !== present.length) {
    throw new Error("群成员索引返回了重复或未请求的账号。");
  }
  return present;
}

/** One entry for each requested person, in request order. */
export function groupPresence(
  rawMembers: unknown,
  present: readonly string[],
  requested: readonly string[],
  groupId: string,
  leadMs: number,
): GroupMemberPresence[] {
  const members = groupItems(rawMembers).map((raw) => parseGroupMember(raw, groupId, { leadMs }));
  const byId = new Map(members.map((member) => [member.userId, member]));
  // Two records of one person collapse in the map, so a smaller size reveals duplicates. A record
  // of someone outside `present` is refused as well.
  if (byId.size !== members.length || members.some(({ userId }) => !present.includes(userId))) {
    throw new Error("群成员索引与资料返回了重复或未请求的账号。");
  }
  // The records are now known to be distinct and all listed in `present`, so fewer of them means a
  // listed member has no record. With `present` holding ann and bob and a record for ann alone,
  // this throws. The separate error type lets callers tell this passing mismatch from a malformed
  // answer.
  if (members.length < present.length) {
    throw new GroupReadRaceError("群成员索引与资料尚未一致，请稍后重试。");
  }
  // Only after the checks above does a missing record mean "not-member"; before them, it could
  // also be a record that had not arrived yet.
  return requested.map((userId) => {
    const member = byId.get(userId);
    return member ? { userId, state: "member", member } : { userId, state: "not-member" };
  });
}
