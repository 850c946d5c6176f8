import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { CoreError } from "../../kernel/CoreError";
import { createReadySession, createSession, operationId, signedIn } from "../testing/account";
import type { FakeImClient } from "../testing/FakeImClient";
import { MemoryGroupJoinJournal } from "../testing/MemoryGroupJoinJournal";

const groupId = "g1";
const rename = { groupId, clientOperationId: operationId(1), name: "Hikers" };
const join = { groupId, clientOperationId: operationId(5), message: "Hi", groupCreatedAtMs: 1000 };

const owned = (im: FakeImClient) => im.addGroup(groupId, ["me", "eve"]);
const foreign = (im: FakeImClient) => im.addGroup(groupId, ["eve"]);

describe("managing a group", () => {
  beforeEach(() => void vi.useFakeTimers({ now: 1_800_000_000_000 }));
  afterEach(() => void vi.useRealTimers());

  it("submits an operation once, and confirms it by what the group shows then", async () => {
    const { im, session } = await createReadySession({}, owned);
    await Promise.all([session.updateGroupInfo(rename), session.updateGroupInfo(rename)]);
    await session.updateGroupInfo(rename);
    expect(im.changes).toEqual(["update-info"]);
    expect(session.getGroupMutationState(groupId)).toEqual({
      state: "confirmed",
      clientOperationId: rename.clientOperationId,
      kind: "update-info",
    });
    await expect(session.updateGroupInfo({ ...rename, name: "Other" })).rejects.toMatchObject({
      message: "操作标识已用于其他管理意图，请保留原请求检查结果。",
    });
  });

  it("refuses what the account may not do before anything is sent", async () => {
    const { im, session } = await createReadySession({}, (service) =>
      service.addGroup(groupId, ["eve", "me"]),
    );
    await expect(session.updateGroupInfo(rename)).rejects.toMatchObject({
      message: "当前身份、群规则或申请代次已变化，不能执行此操作。",
    });
    expect(im.changes).toEqual([]);
    expect(session.getGroupMutationState(groupId).state).toBe("unconfirmed");
  });

  it("leaves the group locked while an outcome is open, and settles it by a check", async () => {
    const { im, session } = await createReadySession({}, owned);
    const update = im.updateGroupInfo.bind(im);
    im.updateGroupInfo = async (input) => {
      await update(input);
      throw new Error("connection lost");
    };
    await expect(session.updateGroupInfo(rename)).rejects.toThrow();
    const next = { ...rename, clientOperationId: operationId(2), name: "Next" };
    await expect(session.updateGroupInfo(next)).rejects.toMatchObject({
      message: "此群的上一项管理操作尚未确认，请先检查原操作结果。",
    });
    const { clientOperationId } = rename;
    await expect(
      session.reconcileGroupMutation({ groupId, clientOperationId }),
    ).resolves.toMatchObject({ state: "confirmed" });
    im.updateGroupInfo = update;
    await session.updateGroupInfo(next);
    expect(im.changes).toEqual(["update-info", "update-info"]);
  });

  it("does not stay locked by an answer to a request that the account may no longer see", async () => {
    const { im, session } = await createReadySession({}, owned);
    const { members } = im.group(groupId);
    const requestId = operationId(9);
    const applicant = { userId: "ann", displayName: "Ann" };
    const request = { groupId, groupName: groupId, applicant, requestId, requestedAtMs: 2000 };
    im.joinRequests.push({ ...request, status: "pending", message: "" });
    im.respondGroupApplication = async () => {
      throw new Error("connection lost");
    };
    const application = { applicantUserId: "ann", requestId, requestedAtMs: 2000 };
    const operation = { groupId, clientOperationId: operationId(1) };
    await expect(
      session.respondGroupApplication({ ...operation, application, decision: "accept" }),
    ).rejects.toThrow();
    members.delete("me");
    await expect(session.reconcileGroupMutation(operation)).resolves.toMatchObject({
      state: "unconfirmed",
    });
  });

  it("sends no switch that is already as asked", async () => {
    const { im, session } = await createReadySession({}, owned);
    const mute = { groupId, muted: false, clientOperationId: operationId(2) };
    await session.setGroupMute({ ...mute, groupCreatedAtMs: 1000 });
    expect(im.changes).toEqual([]);
  });

  it.each([
    { status: 403, serverCode: "PERMANENT_MUTE_DISABLED", allows: false, state: "unconfirmed" },
    { status: 404, serverCode: "PERMANENT_MUTE_UNAVAILABLE", allows: false, state: "unconfirmed" },
    { status: 403, serverCode: "CONTENT_FILTERED", allows: true, state: "unconfirmed" },
    { status: 500, serverCode: "OTHER", allows: true, state: "uncertain" },
  ])(
    "after the refusal $serverCode the outcome is $state",
    async ({ allows, state, ...details }) => {
      const { im, session } = await createReadySession({}, owned);
      im.setGroupMemberMute = async () => {
        throw new CoreError("HTTP_ERROR", "refused", details);
      };
      const mute = { groupId, clientOperationId: operationId(2), userId: "eve", joinedAtMs: 1000 };
      await expect(
        session.setGroupMemberMute({ ...mute, mutedSeconds: "permanent" }),
      ).rejects.toThrow("refused");
      expect(session.getGroupMutationState(groupId).state).toBe(state);
      expect(session.allowsPermanentMemberMute).toBe(allows);
    },
  );
});

describe("joining a group", () => {
  it("is written down before it is sent, and crossed out when the account is in", async () => {
    const groupJoinJournal = new MemoryGroupJoinJournal();
    const { im, session } = await createReadySession({ groupJoinJournal }, foreign);
    const request = im.requestJoinGroup.bind(im);
    im.requestJoinGroup = async (input) => {
      expect(groupJoinJournal.records).toHaveLength(1);
      return request(input);
    };
    await session.requestJoinGroup(join);
    expect(groupJoinJournal.records).toEqual([]);
  });

  it.each([
    { name: "that took effect", arrives: true, state: "confirmed" },
    { name: "that did not", arrives: false, state: "unconfirmed" },
  ])("$name is found after a killed app and never sent twice", async ({ arrives, state }) => {
    const groupJoinJournal = new MemoryGroupJoinJournal();
    const first = await createReadySession({ groupJoinJournal }, foreign);
    const request = first.im.requestJoinGroup.bind(first.im);
    first.im.requestJoinGroup = async (input) => {
      if (arrives) await request(input);
      throw new Error("killed");
    };
    await expect(first.session.requestJoinGroup(join)).rejects.toThrow();

    const { im, session } = createSession({ groupJoinJournal });
    for (const [id, group] of first.im.groups) im.groups.set(id, group);
    await session.connect(signedIn());
    im.emitReady();
    expect(session.getPendingGroupJoins()).toMatchObject([{ groupName: "g1", request: join }]);
    const again = { ...join, clientOperationId: operationId(6) };
    await expect(session.requestJoinGroup(again)).rejects.toMatchObject({
      message: "此群的上一项管理操作尚未确认，请先检查原操作结果。",
    });
    const { clientOperationId } = join;
    await expect(session.forgetGroupJoin(groupId, clientOperationId)).rejects.toThrow();
    const check = await session.reconcileGroupMutation({ groupId, clientOperationId });
    expect(check.state).toBe(state);
    if (!arrives) await session.forgetGroupJoin(groupId, clientOperationId);
    expect(groupJoinJournal.records).toEqual([]);
    expect(im.changes).toEqual([]);
  });

  it("stays open while the request can't be looked up", async () => {
    const { im, session } = await createReadySession({}, foreign);
    im.requestJoinGroup = () => Promise.reject(new Error("lost"));
    await expect(session.requestJoinGroup(join)).rejects.toThrow();
    im.getGroupApplication = () => Promise.reject(new Error("lost"));
    const { clientOperationId } = join;
    await expect(session.reconcileGroupMutation({ groupId, clientOperationId })).rejects.toThrow();
    await expect(session.forgetGroupJoin(groupId, clientOperationId)).rejects.toThrow();
  });

  it("is not sent when the rule changed, or the user did not wait for it", async () => {
    const { im, session } = await createReadySession({}, foreign);
    await expect(session.requestJoinGroup(join, () => false)).rejects.toMatchObject({
      code: "REQUEST_CANCELLED",
    });
    im.group(groupId).joinRule = "approval-required";
    const again = { ...join, clientOperationId: operationId(6) };
    await expect(session.requestJoinGroup(again, () => true)).rejects.toMatchObject({
      code: "GROUP_JOIN_RULE_CHANGED",
    });
    expect(im.changes).toEqual([]);
  });

  it.each([
    { name: "a user's logout clears them", options: {}, left: 0 },
    { name: "a re-login keeps them", options: { preserveGroupJoinIntents: true }, left: 1 },
  ])("requests of unknown outcome: $name", async ({ options, left }) => {
    const groupJoinJournal = new MemoryGroupJoinJournal();
    const { im, session } = await createReadySession({ groupJoinJournal }, foreign);
    im.requestJoinGroup = () => Promise.reject(new Error("lost"));
    await expect(session.requestJoinGroup(join)).rejects.toThrow();
    await session.logout(options);
    expect(groupJoinJournal.records).toHaveLength(left);
  });
});
