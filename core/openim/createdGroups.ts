/*
 * Makes the creation of a group repeatable and checks that a group found or made really belongs to
 * the request. The request is fixed as a binding whose JSON text travels in the group's `ex`
 * field. When the group is read back, that text is parsed and compared with the binding, and the
 * initial members can then be confirmed in portions.
 */
import {
  type CreateGroupInput,
  CreateGroupInputSchema,
  type GroupCreationBinding,
  GroupCreationBindingSchema,
  groupIdForCreation,
} from "../social/createGroupInput";
import type { GroupSummary } from "../social/groupRecords";
import { groupItems, parseGroup, parseGroupMember } from "./groupRecords";
import { wireRecord } from "./wireChecks";

/** One request to make a group. Its id is fixed beforehand, so that asking twice makes one group. */
export interface GroupCreation {
  input: CreateGroupInput;
  groupId: string;
  binding: GroupCreationBinding;
  /**
   * The binding as JSON text; readBinding parses the same field of the stored group.
   */
  ex: string;
}

const MAX_MEMBERS_PER_READ = 100;

export function groupCreation(
  value: CreateGroupInput,
  instanceId: string,
  ownerUserId: string,
): GroupCreation {
  const input = CreateGroupInputSchema.parse(value);
  // The owner is counted separately later on, so listing them as a member would put the head count
  // out by one.
  if (input.memberUserIds.includes(ownerUserId)) {
    throw new Error("初始成员无需包含自己的账号。");
  }
  const { clientRequestId, name } = input;
  // The member ids are sorted in a copy, which leaves `input` in its own order and lets the same
  // selection compare equal however it was picked.
  const binding: GroupCreationBinding = {
    schemaVersion: 1,
    kind: "velmar.group.create",
    instanceId,
    ownerUserId,
    clientRequestId,
    name,
    memberUserIds: [...input.memberUserIds].sort(),
  };
  return {
    input,
    groupId: groupIdForCreation(clientRequestId, input.numberFormat),
    binding,
    ex: JSON.stringify(binding),
  };
}

/** The group, when it is the one that this creation made. */
export function confirmGroupCreation(
  raw: unknown,
  creation: GroupCreation,
  mode: "existing" | "created",
): GroupSummary {
  const group = parseGroup(raw);
  const stored = readBinding(wireRecord(raw).ex);
  const { binding } = creation;
  // The visible group and its stored binding must both agree with the request. The id alone isn't
  // enough, since another account or request may have used it.
  const isOwn =
    group.id === creation.groupId &&
    group.ownerUserId === binding.ownerUserId &&
    group.name === binding.name &&
    group.status !== "dismissed" &&
    stored.instanceId === binding.instanceId &&
    stored.ownerUserId === binding.ownerUserId &&
    stored.clientRequestId === binding.clientRequestId &&
    stored.name === binding.name &&
    JSON.stringify([...stored.memberUserIds].sort()) === JSON.stringify(binding.memberUserIds);
  if (!isOwn) throw new Error("此群已被其他账号或建群操作使用，不能接管。");
  // The owner comes on top of the chosen members, so 3 members must give a count of 4. In
  // "existing" mode the count isn't compared, so a group that has since grown or shrunk still
  // passes.
  if (mode === "created" && group.memberCount !== binding.memberUserIds.length + 1) {
    throw new Error("建群回执人数与所选成员不一致，请核对创建结果。");
  }
  return group;
}

/**
 * A missing `ex` becomes the text "undefined", which isn't JSON and gives the error below. JSON of
 * the wrong shape is refused by the schema instead.
 */
function readBinding(ex: unknown): GroupCreationBinding {
  let value: unknown;
  try {
    value = JSON.parse(String(ex));
  } catch {
    throw new Error("群组不属于当前建群操作。");
  }
  return GroupCreationBindingSchema.parse(value);
}

/** Reads the creator and the initial members back, some at a time. */
export async function readInitialGroupMembers(
  creation: GroupCreation,
  read: (userIds: string[]) => Promise<unknown>,
): Promise<void> {
  const userIds = [creation.binding.ownerUserId, ...creation.input.memberUserIds];
  // Portions are read one after another, and the first that fails stops the rest. The owner and
  // 250 members make 251 ids, read as 100, 100 and 51.
  for (let index = 0; index < userIds.length; index += MAX_MEMBERS_PER_READ) {
    const slice = userIds.slice(index, index + MAX_MEMBERS_PER_READ);
    confirmInitialMembers(await read(slice), creation, slice);
  }
}

export function confirmInitialMembers(
  rawMembers: unknown,
  { groupId, binding }: GroupCreation,
  requested: readonly string[],
): void {
  const members = groupItems(rawMembers).map((raw) => parseGroupMember(raw, groupId));
  const found = new Set(members.map((member) => member.userId));
  // Equal counts and every requested id found leave no room for extra members. The role check
  // works both ways: the creator must be the owner, and nobody else may be.
  const isComplete =
    members.length === requested.length &&
    requested.every((id) => found.has(id)) &&
    members.every(({ role, userId }) => (role === "owner") === (userId === binding.ownerUserId));
  if (!isComplete) throw new Error("已存在群组的初始成员尚未确认，请刷新群组列表后检查。");
}
