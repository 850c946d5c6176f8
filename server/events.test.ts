import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { createTestService, type TestService, type TestUser } from "../e2e/testService";
import { openService } from "./im/service";

let service: TestService;
let ann: TestUser;
let ben: TestUser;
let chat: string;

beforeAll(async () => {
  service = createTestService();
  ann = await service.user("Ann");
  ben = await service.user("Ben");
  chat = await ann.im.getConversationIDBySessionType({ sourceID: ben.id, sessionType: 1 });
});
afterAll(() => service.close());

const groupID = "g";
const groupInfo = { groupID, groupName: "Garden", groupType: 2, ex: "" };
const row = "OnConversationChanged";
const news = "OnRecvNewMessages";

/** In this order: each change builds on those before it. */
const changes: [string, () => Promise<unknown>, string[], string[]][] = [
  [
    "a friend request",
    () => ann.im.addFriend({ toUserID: ben.id, reqMsg: "" }),
    ["OnFriendApplicationAdded"],
    ["OnFriendApplicationAdded"],
  ],
  [
    "its refusal",
    () => ben.im.refuseFriendApplication({ toUserID: ann.id, handleMsg: "" }),
    ["OnFriendApplicationRejected"],
    [],
  ],
  [
    "another request, accepted",
    () => service.befriend(ann, ben),
    [
      "OnFriendApplicationAdded",
      "OnFriendApplicationAccepted",
      "OnFriendAdded",
      news,
      "OnNewConversation",
    ],
    ["OnFriendApplicationAdded", "OnFriendAdded", news, "OnNewConversation"],
  ],
  ["a text", () => ann.send({ user: ben.id }, "Hi"), [row], [news, row]],
  ["reading it", () => ben.im.markConversationMessageAsRead(chat), ["OnRecvC2CReadReceipt"], [row]],
  ["reading nothing new", () => ben.im.markConversationMessageAsRead(chat), [], []],
  [
    "a pinned chat",
    () => ann.im.setConversation({ conversationID: chat, isPinned: true }),
    [row],
    [],
  ],
  ["a block", () => ann.im.addBlack({ toUserID: ben.id, ex: "" }), ["OnBlackAdded"], []],
  ["its end", () => ann.im.removeBlack(ben.id), ["OnBlackDeleted"], []],
  [
    "a new group",
    () => ann.im.createGroup({ memberUserIDs: [ben.id], groupInfo }),
    ["OnJoinedGroupAdded", news, "OnNewConversation"],
    ["OnJoinedGroupAdded", news, "OnNewConversation"],
  ],
  [
    "its new name",
    () => ann.im.setGroupInfo({ groupID, groupName: "Yard" }),
    ["OnGroupInfoChanged", news, row],
    ["OnGroupInfoChanged", news, row],
  ],
  [
    "a muted member",
    () => ann.im.changeGroupMemberMute({ groupID, userID: ben.id, mutedSeconds: 9 }),
    ["OnGroupMemberInfoChanged", news, row],
    ["OnGroupMemberInfoChanged", news, row],
  ],
  [
    "a new admin",
    () => ann.im.setGroupMemberInfo({ groupID, userID: ben.id, roleLevel: 60 }),
    ["OnGroupMemberInfoChanged"],
    ["OnGroupMemberInfoChanged"],
  ],
  [
    "somebody put out",
    () => ann.im.kickGroupMember({ groupID, userIDList: [ben.id], reason: "" }),
    [news, "OnGroupMemberDeleted", row],
    [news, "OnJoinedGroupDeleted", row],
  ],
  [
    "a request to join",
    () => ben.im.joinGroup({ groupID, reqMsg: "", joinSource: 3, ex: "" }),
    ["OnGroupApplicationAdded"],
    [],
  ],
  [
    "its acceptance",
    () => ann.im.acceptGroupApplication({ groupID, fromUserID: ben.id, handleMsg: "" }),
    ["OnGroupMemberAdded", news, "OnGroupApplicationAccepted", row],
    ["OnJoinedGroupAdded", news, "OnGroupApplicationAccepted", row],
  ],
  [
    "a member who leaves",
    () => ben.im.quitGroup(groupID),
    [news, "OnGroupMemberDeleted", row],
    [news, "OnJoinedGroupDeleted", row],
  ],
  ["the end of the group", () => ann.im.dismissGroup(groupID), [news, "OnGroupDismissed", row], []],
  ["a friend let go", () => ann.im.deleteFriend(ben.id), ["OnFriendDeleted"], ["OnFriendDeleted"]],
];

test("every change is told to both sides", async () => {
  for (const [what, change, annHears, benHears] of changes) {
    ann.events.length = 0;
    ben.events.length = 0;
    await change();
    // What was told to the other side may still be on its way; a read comes after it.
    await Promise.all([ann, ben].map(({ im }) => im.getFriendListPage(everyone)));
    expect({ what, ann: ann.names(), ben: ben.names() }).toEqual({
      what,
      ann: annHears,
      ben: benHears,
    });
  }
});

const everyone = { offset: 0, count: 10, filterBlack: false };

test("whoever changes something has heard of it when the call resolves", async () => {
  ann.events.length = 0;
  await ann.im.addBlack({ toUserID: ben.id, ex: "" });
  expect(ann.names()).toEqual(["OnBlackAdded"]);
});

test("a connection that had to make room is told nothing more of what it missed", async () => {
  for (let sent = 0; sent < 250; sent += 1) await ann.send({ user: ann.id }, "Note");
  const { hub } = service;
  let heard = 0;
  const end = openService(hub, {
    send(frame) {
      const isNews =
        frame.type === "events" && frame.events[0]?.name === "OnRecvOfflineNewMessages";
      if (!isNews) return;
      heard += 1;
      for (const connection of hub.connections.of(ann.id).slice(1)) {
        hub.connections.remove(connection);
      }
    },
    close() {},
  });
  const { userId: userID, token } = ann.auth.im;
  void end.receive(JSON.stringify({ type: "login", userID, token, position: 0 }));
  await vi.waitFor(() => expect(heard).toBe(1));
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(heard).toBe(1);
  end.closed();
});

test("an account has a hundred connections at most, and the newest of them", () => {
  const ended: number[] = [];
  const { connections } = service.hub;
  const opened = Array.from({ length: 102 }, (_, index) => ({
    userID: "many",
    sessionID: "",
    isSynced: true,
    send: () => {},
    close: () => void ended.push(index),
  }));
  for (const connection of opened) connections.add(connection);
  expect(ended).toEqual([0, 1]);
  expect(connections.of("many")).toEqual(opened.slice(2));
  for (const connection of opened) connections.remove(connection);
});
