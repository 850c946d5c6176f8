/*
 * Tests leaving and dismissing through a ready session whose fake client lists in `changes` what
 * was carried out. Each test seeds group g1 with a chat, then looks at the answer, the exit state
 * and the snapshot. Fake timers let the wait for an answer run out at once.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createReadySession, operationId } from "../testing/account";
import type { FakeImClient } from "../testing/FakeImClient";

const recipient = { kind: "group", id: "g1" } as const;
const exit = {
  action: "quit",
  groupId: "g1",
  clientOperationId: operationId(1),
  groupCreatedAtMs: 1000,
  joinedAtMs: 1000,
} as const;

/**
 * The order of ids matters: the tests rely on the first one being the owner, so ["eve", "me"] lets
 * the account quit and ["me", "eve"] does not.
 */
const inGroup = (memberIds: readonly string[]) => (im: FakeImClient) => {
  im.addGroup("g1", memberIds);
  im.addChat({ id: "chat-g1", recipient });
};

describe("leaving a group", () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  it("happens once for the same request, and takes the chat away", async () => {
    const { im, session } = await createReadySession({}, inGroup(["eve", "me"]));
    // The two parallel calls share one attempt; the third finds a settled receipt and only checks
    // it.
    await Promise.all([session.exitGroup(exit), session.exitGroup(exit)]);
    await session.exitGroup(exit);
    expect(im.changes).toEqual(["quit"]);
    expect(session.snapshot.conversations).toEqual([]);
    expect(session.getGroupExitState("g1")).toEqual({
      state: "confirmed",
      request: exit,
      submitted: true,
    });
    await expect(session.exitGroup({ ...exit, action: "dismiss" })).rejects.toMatchObject({
      message: "操作标识已用于其他退出或解散意图，请保留原请求检查结果。",
    });
  });

  it("is not for the owner, who may dismiss it", async () => {
    const { im, session } = await createReadySession({}, inGroup(["me", "eve"]));
    await expect(session.exitGroup(exit)).rejects.toMatchObject({ code: "INVALID_GROUP" });
    // The refusal came before anything was submitted, hence "unconfirmed" and not "uncertain".
    expect(session.getGroupExitState("g1").state).toBe("unconfirmed");
    // The first id stays bound to the refused quit, so the dismissal needs its own.
    const clientOperationId = operationId(2);
    await session.exitGroup({ ...exit, clientOperationId, action: "dismiss" });
    expect(im.changes).toEqual(["dismiss"]);
  });

  it("without an answer locks the group until a check settles it", async () => {
    const { im, session } = await createReadySession({}, inGroup(["eve", "me"]));
    const quit = im.quitGroup.bind(im);
    let answer = () => {};
    im.quitGroup = async (id) => {
      // The quit takes effect first and only its answer is held back, so the client cannot tell
      // what happened.
      await quit(id);
      await new Promise<void>((_, reject) => {
        answer = () => reject(new Error("connection lost"));
      });
    };
    // The expectation is attached before the clock moves, so the rejection has a handler when it
    // comes.
    const waited = expect(session.exitGroup(exit)).rejects.toMatchObject({
      message: "退出或解散等待超时，结果尚未确认；请核对原操作，勿重复提交。",
    });
    await vi.advanceTimersByTimeAsync(15_000);
    await waited;
    expect(session.getGroupExitState("g1").state).toBe("uncertain");
    // The attempt now fails after submission, which leaves the state "uncertain" but ends
    // inFlight. Only then can the check below settle the receipt.
    answer();
    await vi.advanceTimersByTimeAsync(0);
    await expect(
      session.setGroupMute({ groupId: "g1", clientOperationId: operationId(3), muted: true }),
    ).rejects.toMatchObject({
      message: "此群的退出或解散结果尚未确认，请先核对原操作。",
    });
    const { groupId, clientOperationId } = exit;
    const check = await session.reconcileGroupExit({ groupId, clientOperationId });
    expect(check).toMatchObject({ state: "confirmed", outcome: "not-member" });
    expect(session.snapshot.leftGroupIds).toEqual(new Set(["g1"]));
    expect(im.changes).toEqual(["quit"]);
  });
});
