import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { DEFAULT_ACCOUNT_PREFERENCES } from "../core/api/accountRecords";
import { MessageType } from "../core/openim/library/values";
import { seededRandom } from "../lib/seededRandom";
import { ServiceError } from "./failures";
import { Hub } from "./Hub";
import { runCall } from "./im/calls";
import { directPlace, groupPlace, openView } from "./im/conversations";
import { missedEvents } from "./im/missed";

const PEOPLE = ["a", "b", "c"];

/** What is counted and kept as it changes must be what a fresh look finds. */
test("after a restart everybody sees the same chats", async () => {
  const dataDir = await mkdtemp(join(tmpdir(), "pelio-"));
  const random = seededRandom(11);
  const pick = <Item>(items: readonly Item[]) => items[random(items.length)] as Item;
  let now = 1000;
  let hub = new Hub({ dataDir, now: () => now });
  const call = (userID: string, name: Parameters<typeof runCall>[2], argument: unknown) => {
    now += random(3);
    try {
      const answer = runCall(hub, { userID, operationID: "" }, name, argument, crypto.randomUUID());
      hub.save();
      return answer;
    } catch (error) {
      if (!(error instanceof ServiceError)) throw error;
      return hub.takeBack();
    }
  };
  for (const userID of PEOPLE) {
    const names = { id: userID, userID, username: userID, displayName: userID, password: "" };
    const preferences = DEFAULT_ACCOUNT_PREFERENCES;
    hub.store.put("account", userID, "", {
      ...names,
      preferences,
      createdAt: 1,
      acceptedRevision: 0,
    });
    for (const other of PEOPLE) {
      hub.store.put("friend", userID, other, { remark: "", createTime: 1 });
      openView(hub, userID, directPlace(userID, other).id);
    }
  }
  const groupInfo = { groupID: "g", groupName: "g", groupType: 2, ex: "" };
  call("a", "createGroup", { memberUserIDs: ["b", "c"], groupInfo });

  const seen = (position: number) =>
    PEOPLE.map((own) => ({
      chats: call(own, "getConversationListSplit", { offset: 0, count: 100 }),
      missed: [...missedEvents(hub, own, position)].flat(),
    }));
  for (let step = 1; step <= 1000; step += 1) {
    const own = pick(PEOPLE);
    const other = pick(PEOPLE);
    const place = pick([groupPlace("g"), directPlace(own, other)]);
    const to = place.id === "group_g" ? { groupID: "g" } : { recvID: other };
    const some = hub.store.messages.get(
      place.id,
      random(hub.store.messages.chat(place.id).maxSeq) + 1,
    );
    const message = { clientMsgID: `${step}`, contentType: MessageType.TextMessage };
    const textElem = { content: `${step}` };
    pick([
      () => call(own, "sendMessage", { ...to, message: { ...message, textElem } }),
      () => call(own, "sendMessage", { ...to, message: { ...message, textElem } }),
      () => call(own, "markConversationMessageAsRead", place.id),
      () => some && call(some.sendID, "revokeMessage", { conversationID: place.id, ...some }),
      () => call(own, "setConversation", { conversationID: place.id, isPinned: step % 2 === 0 }),
      () => call(pick(["b", "c"]), "quitGroup", "g"),
      () => call("a", "inviteUserToGroup", { groupID: "g", userIDList: ["b", "c"], reason: "" }),
    ])();
    if (step % 7 === 0) seen(0);
    if (step % 100 !== 0) continue;
    const position = hub.store.order - 50;
    const before = seen(position);
    hub.close();
    hub = new Hub({ dataDir, now: () => now });
    expect(seen(position)).toEqual(before);
  }
  hub.close();
  await rm(dataDir, { recursive: true });
}, 60_000);
