/*
 * Drives a session over a fake im client through reading, creating and writing in groups. Most
 * cases seed group g1 and its chat with inGroup, then replace single methods of the client, or
 * emit events from inside them, to stage a race, a delay or an unfitting answer. What counts is
 * what the session lets out: the snapshot, the settled promise and the code or message of an
 * error. The fake's own record of changes and sent texts shows what really reached the client.
 */
import { describe, expect, it, vi } from "vitest";
import type { GroupHistoryWindow } from "../../social/groupHistoryRecords";
import { isGroupReadRaceError } from "../../social/groupReadRaces";
import { createReadySession, operationId, text } from "../testing/account";
import type { FakeImClient } from "../testing/FakeImClient";

const recipient = { kind: "group", id: "g1" } as const;
const input = { conversationId: "chat-g1", recipient, text: "hi" };

/**
 * The order of the ids matters: the first one becomes the owner. So ["eve", "me"] makes the
 * account a plain member, while ["me", "eve"] makes it the owner.
 */
function inGroup(memberIds: readonly string[]) {
  return (im: FakeImClient) => {
    im.addGroup("g1", memberIds);
    im.addChat({ id: "chat-g1", recipient });
  };
}

/**
 * A bound of zero sets no limit, so this window hides none of the group's messages.
 */
const everything: GroupHistoryWindow = {
  groupId: "g1",
  minSequence: 0,
  maxSequence: 0,
  sinceMs: 0,
};

describe("reading groups", () => {
  it("refuses a reading that a group change cut through", async () => {
    const { im, session } = await createReadySession({}, inGroup(["eve", "me"]));
    // Bound before the method is replaced, since the replacement still needs the real answer.
    const read = im.getGroupDetails.bind(im);
    im.getGroupDetails = async (id) => {
      // The session noted its groups revision before it called the client. This event moves the
      // revision while the read is under way, so a well-formed answer is refused all the same.
      im.emit({ type: "groups-changed" });
      return read(id);
    };
    // Turns the rejection into a value for the check below. A read that succeeded would give the
    // details here, and the check would fail on them.
    const failure = await session.getGroupDetails("g1").catch((reason: unknown) => reason);
    expect(isGroupReadRaceError(failure)).toBe(true);
  });

  it("drops the history of a group that the account joined again", async () => {
    const options = { readGroupHistoryWindow: async () => everything };
    const { im, session } = await createReadySession(options, inGroup(["eve", "me"]));
    im.receive(text({ conversationId: "chat-g1", recipient }));
    // This first reading notes the join time. Without it the second reading would have nothing to
    // compare with and would keep the history.
    await session.getGroupDetails("g1");
    expect(session.snapshot.messages).toHaveLength(1);
    const member = im.group("g1").members.get("me");
    // Only the join time changes. That alone marks another membership, though the account is a
    // member before and after.
    if (member) im.group("g1").members.set("me", { ...member, joinedAtMs: 9000 });
    await session.getGroupDetails("g1");
    expect(session.snapshot).toMatchObject({ messages: [], messageDeletionRevision: 1 });
  });

  it("takes member pages and look-ups only as they were asked for", async () => {
    const { im, session } = await createReadySession({}, inGroup(["eve", "me", "Bob"]));
    // The query differs from "Bob" in case and still has to match.
    const request = { groupId: "g1", limit: 10, query: "BO" };
    await expect(session.listGroupMembers(request)).rejects.toMatchObject({
      message: "群成员不属于当前群组或请求的分页范围。",
    });
    const { members } = im.group("g1");
    // Drops eve and me and leaves Bob, the one member who fits the query. The same request now
    // passes, so the refusal above came from the items and not from the request.
    im.listGroupMembers = async () => ({ items: [...members.values()].slice(2) });
    expect((await session.listGroupMembers(request)).items).toMatchObject([{ userId: "Bob" }]);
    const lookup = im.lookupGroupMembers.bind(im);
    // The right members in the wrong order: for ["me", "eve"] the first entry is now eve's.
    // Answers are matched by position, so this is refused.
    im.lookupGroupMembers = async (asked) => (await lookup(asked)).reverse();
    await expect(
      session.lookupGroupMembers({ groupId: "g1", userIds: ["me", "eve"] }),
    ).rejects.toMatchObject({ message: "成员精查缺少目标或返回了其他群组的信息。" });
  });

  it("shows the requests of a group to its managers only, one's own to oneself", async () => {
    const { session } = await createReadySession({}, inGroup(["eve", "me"]));
    await expect(
      session.listGroupApplications({ direction: "incoming", groupId: "g1", limit: 10 }),
    ).rejects.toMatchObject({ message: "当前没有审核此群申请的权限。" });
    const own = { groupId: "g1", applicantUserId: "me" };
    // No application is a valid answer. The account is no manager here, which shows that asking
    // for one's own takes no such right.
    await expect(session.getGroupApplication(own)).resolves.toBeNull();
  });
});

describe("creating a group", () => {
  const request = { clientRequestId: operationId(1), name: "Hikers", memberUserIds: ["ann"] };

  it("makes one group of one request, however often it is asked for", async () => {
    const { im, session } = await createReadySession();
    // Both calls start before either has settled, so the second has to join the first and not
    // create a group of its own.
    const [first, second] = await Promise.all([
      session.createGroup(request),
      session.createGroup(request),
    ]);
    expect(second.id).toBe(first.id);
    expect(im.changes).toEqual(["create"]);
    // The id still leads to the same group once the creation is over, for a repeated request as
    // well as for a reconciliation.
    expect(await session.createGroup(request)).toMatchObject({ id: first.id });
    expect(await session.reconcileGroupCreation(request)).toMatchObject({ id: first.id });
    expect(im.groups.size).toBe(1);
  });

  it("refuses another request under the same id meanwhile", async () => {
    const { session } = await createReadySession();
    // Not awaited, because the creation must still be open when the second request arrives with
    // the same id and another name.
    const created = session.createGroup(request);
    await expect(session.createGroup({ ...request, name: "Other" })).rejects.toMatchObject({
      message: "此群的上一项操作尚未确认，请等待后再试。",
    });
    // Lets the first creation end within the test; the refusal of the other request must not harm
    // it.
    await created;
  });
});

describe("writing in a group", () => {
  it.each([
    { name: "confirmed", answer: async () => {}, status: "server-confirmed" },
    { name: "refused", answer: () => Promise.reject(new Error("lost")), status: "failed" },
  ])("a text that is $name across a reconnect stays in the chat, once", async (given) => {
    // Handed out in order: the first reading of the window succeeds, the second fails, and later
    // ones fall back to the open window.
    const windows = [Promise.resolve(everything), Promise.reject(new Error("offline"))];
    const readGroupHistoryWindow = () => windows.shift() ?? Promise.resolve(everything);
    const { im, session } = await createReadySession(
      { readGroupHistoryWindow },
      inGroup(["eve", "me"]),
    );
    const send = im.sendText.bind(im);
    im.sendText = async (message) => {
      // The connection drops and returns while the text is under way, before its outcome is known.
      // In the refused case the answer then throws, and the real send is not reached.
      im.emit({ type: "disconnected" });
      im.emitReady();
      await given.answer();
      return send(message);
    };
    // Keeps a rejection as a value, so that both cases run through the same checks.
    const [outcome] = await Promise.allSettled([session.sendText(input)]);
    expect(outcome?.status).toBe(given.status === "failed" ? "rejected" : "fulfilled");
    im.receive(text({ conversationId: "chat-g1", recipient, clientMsgId: "later" }));
    // The own text and the later one make two. A text that was lost would leave one, a doubled one
    // would make three.
    await vi.waitFor(() => expect(session.snapshot.messages).toHaveLength(2));
    expect(session.messageById("chat-g1", "own-1")?.status).toBe(given.status);
  });

  it("shows at once, while nothing is known of the group yet", async () => {
    // A promise that never settles, for a reading that stays open.
    const silence = () => new Promise<never>(() => {});
    const windows = [Promise.resolve(everything), silence()];
    const readGroupHistoryWindow = () => windows.shift() ?? Promise.resolve(everything);
    const { im, session } = await createReadySession(
      { readGroupHistoryWindow },
      inGroup(["eve", "me"]),
    );
    im.emit({ type: "groups-changed", joinedGroupId: "g1" });
    // Taken without binding, because it is put back on im further down and is then called as its
    // method again.
    const { getGroupDetails } = im;
    im.getGroupDetails = silence;
    const given = vi.spyOn(im, "sendText");
    // Not awaited, since it cannot be counted on to settle here. The empty catch keeps a late
    // rejection from failing the run.
    session.sendText(input).catch(() => {});
    await vi.waitFor(() => expect(given).toHaveBeenCalled());
    expect(session.snapshot.messages).toMatchObject([{ text: input.text, status: "sending" }]);
    expect(im.sent).toEqual([]);

    // Its confirmation waits for what may be read; nothing stands twice.
    im.getGroupDetails = getGroupDetails;
    await expect(session.sendText({ ...input, text: "more" })).resolves.toMatchObject({
      status: "server-confirmed",
    });
    // One row for each text: the first is still waiting, and the second was confirmed without
    // waiting for it.
    expect(session.snapshot.messages).toMatchObject([{ status: "sending" }, { text: "more" }]);
  });

  // Muting silences plain members but not the owner. The rows without allowed expect a refusal.
  it.each([
    { name: "a member", members: ["eve", "me"], status: "active" as const, allowed: true },
    { name: "a member of a muted group", members: ["eve", "me"], status: "muted" as const },
    { name: "its owner", members: ["me", "eve"], status: "muted" as const, allowed: true },
    { name: "a stranger", members: ["eve"], status: "active" as const },
  ])("is for those who may: $name", async ({ members, status, allowed }) => {
    const { im, session } = await createReadySession({}, inGroup(members));
    im.group("g1").summary.status = status;
    const sent = session.sendText(input);
    if (allowed) await expect(sent).resolves.toMatchObject({ status: "server-confirmed" });
    else await expect(sent).rejects.toMatchObject({ code: "INVALID_GROUP" });
    // A refused text must not reach the client at all.
    expect(im.sent).toHaveLength(allowed ? 1 : 0);
  });

  // The account is a plain member here, so it may mention eve but not everyone. "gone" was never
  // put into the group.
  it.each([
    { mention: { kind: "user", userId: "eve", displayName: "Eve" } as const, refusal: undefined },
    {
      mention: { kind: "user", userId: "gone", displayName: "Gone" } as const,
      refusal: "选中成员已不在群中，请重新选择。",
    },
    { mention: { kind: "all" } as const, refusal: "只有群主或管理员可以提及所有人。" },
  ])("mentions $mention", async ({ mention, refusal }) => {
    const { session } = await createReadySession({}, inGroup(["eve", "me"]));
    const sent = session.sendText({ ...input, mentions: [mention] });
    if (refusal) await expect(sent).rejects.toMatchObject({ message: refusal });
    else await expect(sent).resolves.toMatchObject({ mentions: [mention] });
  });
});
