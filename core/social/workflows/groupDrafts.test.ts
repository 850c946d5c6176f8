import { describe, expect, it } from "vitest";
import type { GroupOperationRequest } from "../groupAdmission";
import { isBoundGroupSettingsSwitch, isGroupSettingsSwitch } from "../groupAdmission";
import { groupDetails, groupMember, OPERATION_ID } from "../groupFixtures";
import { GroupManagementDrafts } from "./GroupManagementDrafts";
import {
  groupInfoConflicts,
  groupInfoDirty,
  groupInfoPatch,
  groupInvitationDirty,
  rebaseGroupInfoDraft,
} from "./groupDraftRules";
import { showGroupMutationReceipt } from "./groupReceiptVisibility";

const operation = { groupId: "g", clientOperationId: OPERATION_ID };
const invitee = (userId: string, remark?: string) => ({ userId, displayName: userId, remark });

describe("an edit of a group's texts", () => {
  it("survives changes elsewhere", () => {
    const drafts = new GroupManagementDrafts();
    const draft = drafts.editor(groupDetails());
    draft.name = " Town hall ";
    expect([groupInfoDirty(draft), groupInfoPatch(draft)]).toEqual([true, {}]);

    draft.name = "Market";
    const announced = groupDetails("member", { announcement: "Open" });
    expect(drafts.editor(announced)).toBe(draft);
    expect(groupInfoConflicts(draft, announced)).toBe(false);
    const renamed = groupDetails("member", { name: "Hall", announcement: "Open" });
    expect(groupInfoConflicts(draft, renamed)).toBe(true);
    rebaseGroupInfoDraft(draft, renamed);
    expect(draft).toMatchObject({ name: "Market", baseName: "Hall", announcement: "Open" });
    expect([groupInfoPatch(draft), groupInfoConflicts(draft, renamed)]).toEqual([
      { name: "Market" },
      false,
    ]);
    expect(drafts.editor(groupDetails("member", { createdAtMs: 9 })).name).toBe("Town hall");
  });
});

describe("the operation of a group", () => {
  const invite = () => ({ kind: "invite" as const, input: { ...operation, userIds: ["a", "b"] } });

  it("is followed until it is settled", () => {
    const drafts = new GroupManagementDrafts();
    const draft = drafts.get("g");
    draft.invitees = [invitee("a", "Anna"), invitee("b"), invitee("c")];
    const request = invite();
    const record = drafts.begin(request, "Invite");
    request.input.userIds.pop();
    expect(record.request).toEqual(invite());
    expect([...(record.inviteeNames ?? [])]).toEqual([
      ["a", "Anna"],
      ["b", "b"],
    ]);
    for (const state of ["pending", "uncertain"] as const) {
      record.state = state;
      expect(() => drafts.begin(invite(), "Invite")).toThrow("上一项群操作尚未确认");
    }
    const result = {
      ...operation,
      state: "confirmed" as const,
      details: groupDetails(),
      members: [],
    };
    expect(drafts.observe("g", { ...result, clientOperationId: "x" })).toBe(false);
    expect([drafts.observe("g", result), record.state]).toEqual([true, "confirmed"]);

    expect(groupInvitationDirty(draft)).toBe(false);
    draft.invitees.pop();
    expect(groupInvitationDirty(draft)).toBe(true);
    expect(drafts.begin(invite(), "Again")).toBe(draft.operation);
  });

  it.each<[GroupOperationRequest, boolean, boolean]>([
    [{ kind: "group-mute", input: { ...operation, muted: true, groupCreatedAtMs: 1 } }, true, true],
    [{ kind: "group-mute", input: { ...operation, muted: true } }, true, false],
    [
      { kind: "update-info", input: { ...operation, hideMemberList: true, groupCreatedAtMs: 1 } },
      true,
      true,
    ],
    [
      {
        kind: "update-info",
        input: {
          ...operation,
          hideMemberList: true,
          disableGroupFriendRequests: true,
          groupCreatedAtMs: 1,
        },
      },
      true,
      false,
    ],
    [
      {
        kind: "update-info",
        input: { ...operation, hideMemberList: true, name: "a", groupCreatedAtMs: 1 },
      },
      true,
      false,
    ],
    [
      { kind: "update-info", input: { ...operation, name: "a", groupCreatedAtMs: 1 } },
      false,
      false,
    ],
  ])("is a switch or not: %j", (request, isSwitch, isBound) => {
    expect([isGroupSettingsSwitch(request), isBoundGroupSettingsSwitch(request)]).toEqual([
      isSwitch,
      isBound,
    ]);
  });

  it("is shown where it was made, and everywhere while it is open", () => {
    const drafts = new GroupManagementDrafts();
    const { joinedAtMs } = groupMember();
    const input = { ...operation, userId: "a", joinedAtMs, nickname: "A", groupCreatedAtMs: 1000 };
    const record = drafts.begin({ kind: "member-nickname", input }, "Rename");
    const shown = (view: object) =>
      showGroupMutationReceipt(record, { groupId: "g", page: "summary", ...view });
    expect([shown({}), shown({ groupId: "h" })]).toEqual([true, false]);
    record.state = "confirmed";
    const target = groupMember({ userId: "a" });
    const member = { page: "member", target, groupCreatedAtMs: 1000 };
    expect([
      shown({}),
      shown({ page: "confirm", operationId: OPERATION_ID }),
      shown({ page: "edit", operationId: OPERATION_ID }),
      shown(member),
      shown({ ...member, groupCreatedAtMs: 9 }),
      shown({ ...member, target: groupMember({ userId: "a", joinedAtMs: 9 }) }),
    ]).toEqual([false, true, false, true, false, false]);
  });
});
