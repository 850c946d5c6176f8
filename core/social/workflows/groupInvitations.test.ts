import { beforeEach, describe, expect, it } from "vitest";
import { CoreError, GroupSendNotAllowedError, toCoreError } from "../../kernel/CoreError";
import type { SessionController } from "../../session/SessionController";
import { groupDetails, OPERATION_ID } from "../groupFixtures";
import type { GroupDetails } from "../groupRecords";
import { friendInvitationSelection, sendFriendInvitations } from "./friendInvitations";
import { openGroupInvitation } from "./openGroupInvitation";
import { type InvitationSendStatus, shareGroupInvitation } from "./shareGroupInvitation";

const instanceId = "11111111-1111-4111-8111-111111111111";
const invitation = {
  instanceId,
  groupId: "g",
  groupCreatedAtMs: 1000,
  name: "Old name",
  presentation: "qr" as const,
};
const outside = { membership: "not-joined", selfMember: null } as const;
const filtered = new CoreError("HTTP_ERROR", "x", { status: 403, serverCode: "CONTENT_FILTERED" });

let group: GroupDetails | Error;
let sent: string[];
let joined: string[];
/** What a send into a chat fails with, or does before it returns. */
let sends: Record<string, Error | (() => void)>;
let generation: number;

const session = {
  get snapshot() {
    return { generation, scope: { scopeKey: "s", instanceId } };
  },
  getGroupDetails: async () => {
    if (group instanceof Error) throw group;
    return group;
  },
  sendText: async ({ conversationId, text }: { conversationId: string; text: string }) => {
    sent.push(`${conversationId} ${new URL(text).searchParams.get("name")}`);
    const effect = sends[conversationId];
    if (effect instanceof Error) throw effect;
    effect?.();
    return { kind: "text", status: "server-confirmed" };
  },
  openConversation: async (recipient: { kind: string; id: string }) => {
    if (recipient.id === "stranger") throw new Error("no chat");
    return { id: `chat-${recipient.id}`, recipient };
  },
  getGroupMutationState: () => ({ state: "idle" }),
  requestJoinGroup: async (input: { clientOperationId: string }) => {
    joined.push(input.clientOperationId);
    if (group instanceof Error) throw group;
    if (group.announcement === "changed") throw new CoreError("GROUP_JOIN_RULE_CHANGED", "x");
    if (group.announcement === "refused") throw new CoreError("INVALID_GROUP", "refused");
    group = groupDetails();
  },
} as unknown as SessionController;

beforeEach(() => {
  group = groupDetails();
  sent = [];
  joined = [];
  sends = {};
  generation = 1;
});

const chats = (...ids: string[]) =>
  ids.map((id) => ({ id, recipient: { kind: "user" as const, id } }));

describe("sharing an invitation", () => {
  const share = (ids: string[]) => shareGroupInvitation(session, invitation, chats(...ids));

  it("tells of every chat how it went", async () => {
    const stranger = toCoreError({ code: 17003, message: "NOT_FRIEND" });
    sends = { b: new GroupSendNotAllowedError(), c: new Error("lost"), d: filtered, e: stranger };
    const results = await share(["a", "b", "c", "d", "e"]);
    expect(results.map(({ status }) => status)).toEqual([
      "confirmed",
      "rejected",
      "unconfirmed",
      "rejected",
      "rejected",
    ]);
    expect(sent[0]).toBe("a Town hall");
  });

  it.each([
    [[], undefined, "请选择1至50个对话。"],
    [["a", "a"], undefined, "请选择1至50个对话。"],
    [["a"], groupDetails("member", { createdAtMs: 9 }), "群邀请已失效。"],
    [["a"], groupDetails("member", outside), "群邀请已失效。"],
    [["a"], new Error("lost"), "暂时无法核对群资料"],
    [["a"], new CoreError("STALE_SESSION", "stale"), "stale"],
  ])("sends nothing to %j over %j", async (ids, found, message) => {
    group = found ?? group;
    await expect(share(ids)).rejects.toThrow(message);
    expect(sent).toEqual([]);
  });

  it("ends with the sign-in", async () => {
    sends = { b: () => (generation = 2) };
    const reported: InvitationSendStatus[] = [];
    const sharing = shareGroupInvitation(session, invitation, chats("a", "b", "c"), (result) =>
      reported.push(result),
    );
    await expect(sharing).rejects.toThrow("操作已取消。");
    expect([sent.length, reported.length]).toEqual([2, 1]);
  });

  it("reaches friends in their chats", async () => {
    const statuses = new Map<string, InvitationSendStatus>();
    const invite = (...ids: string[]) =>
      sendFriendInvitations(session, invitation, ids, (id, status) => statuses.set(id, status));
    sends = { "chat-b": new Error("lost"), "chat-c": filtered };
    expect(await invite("a", "b", "c", "stranger")).toBe(false);
    expect([...statuses].map(([id, { status }]) => `${id} ${status}`).sort()).toEqual([
      "a confirmed",
      "b unconfirmed",
      "c rejected",
      "stranger not-sent",
    ]);
    expect(friendInvitationSelection(["a", "b", "c", "d", "stranger"], statuses)).toEqual({
      recipients: ["c", "d", "stranger"],
      unresolved: true,
    });
    expect(await invite("a")).toBe(true);
    expect(await invite("a", "a")).toBe(false);
    expect(await invite("stranger")).toBe(false);
  });
});

describe("opening an invitation", () => {
  const open = (fields = {}) =>
    openGroupInvitation(session, { ...invitation, ...fields }, OPERATION_ID, () => true);

  it.each([
    ["a member", {}, "chat", 0],
    ["someone, where anyone may join", { ...outside, joinRule: "direct" }, "chat", 1],
    ["someone, where managers decide", outside, "application", 0],
    [
      "someone, where the rule has just changed",
      { ...outside, joinRule: "direct", announcement: "changed" },
      "application",
      1,
    ],
  ] as const)("leads %s on", async (_who, fields, kind, joins) => {
    group = groupDetails("member", fields);
    expect((await open()).kind).toBe(kind);
    expect(joined).toHaveLength(joins);
  });

  it("is refused for another server or another group", async () => {
    await expect(open({ instanceId: OPERATION_ID })).rejects.toThrow("邀请属于其他服务器");
    await expect(open({ groupCreatedAtMs: 9 })).rejects.toThrow("群邀请已失效。");
    group = groupDetails("member", { status: "banned" });
    await expect(open()).rejects.toThrow("群邀请已失效。");
    group = groupDetails("member", { ...outside, joinRule: "direct", announcement: "refused" });
    await expect(open()).rejects.toThrow("refused");
  });
});
