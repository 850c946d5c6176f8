/*
 * Checks how the table keeps a message from notifying twice: through claimed deliveries, through
 * presented notifications and through what a snapshot shows. Each test starts at time 0 with an
 * owner set and room for three entries, so expiry and a full table are reached with few messages.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { createAccountScope } from "../kernel/accountScope";
import type { ChatMessage } from "../messages/chatMessage";
import type { ConversationSummary } from "../messages/chats/ConversationSummary";
import { notificationIdentity } from "./identity";
import { NotificationDeduplicator } from "./NotificationDeduplicator";

const DAY = 86_400_000;
const scope = createAccountScope({
  serverOrigin: "https://chat.example",
  instanceId: "00000000-0000-4000-8000-000000000001",
  userId: "me",
});

/**
 * Only the client id varies; the scope, generation 1 and the conversation match the snapshots
 * below, so both sides name the same entries.
 */
function identity(clientMsgId: string) {
  const made = notificationIdentity(scope, 1, "chat", clientMsgId);
  if (!made) throw new Error("No identity");
  return made;
}

let now = 0;
let table: NotificationDeduplicator;
beforeEach(() => {
  now = 0;
  table = new NotificationDeduplicator(() => now, { maxEntries: 3 });
  table.setOwner("owner");
});

it("gives no identity for a scope that was not made canonically, or a broken generation", () => {
  const spaced = { ...scope, scopeKey: scope.scopeKey.replace(",", ", ") };
  expect(notificationIdentity(spaced, 1, "chat", "m")).toBeUndefined();
  expect(notificationIdentity(scope, 1.5, "chat", "m")).toBeUndefined();
  expect(notificationIdentity(scope, -1, "chat", "m")).toBeUndefined();
});

describe("deliveries", () => {
  it("runs one at a time, and again only after a failure", () => {
    const claim = table.begin(identity("a"));
    expect(table.begin(identity("a"))).toBeUndefined();
    if (claim) table.fail(claim);
    const second = table.begin(identity("a"));
    expect(second && table.finish(second)).toBe(true);
    expect(table.begin(identity("a"))).toBeUndefined();
    // The entry was made at 0, and its expiry counts from then, not from the finish. At DAY - 1 it
    // is still terminal; at DAY it is pruned and a new delivery may begin.
    now = DAY - 1;
    expect(table.isTerminal(identity("a"))).toBe(true);
    now = DAY;
    expect(table.begin(identity("a"))).toBeDefined();
  });

  it("go on when their own notification was shown, and stop when another one was", () => {
    const [own, other] = [table.begin(identity("a")), table.begin(identity("b"))];
    // Presenting with the claim's owner id leaves a lease, so that delivery may continue. "b" is
    // presented without an owner id, gets no lease, and its delivery has to stop.
    expect(table.present(identity("a"), "owner")).toBe(true);
    expect(table.present(identity("a"), "owner")).toBe(false);
    expect(table.present(identity("b"))).toBe(true);
    expect(own && table.canContinue(own)).toBe(true);
    expect(other && table.canContinue(other)).toBe(false);
  });

  it("end with their owner", () => {
    const claim = table.begin(identity("a"));
    // The change of owner voids the claim and deletes the entry, which had no flag set, so "a" is
    // free again.
    table.setOwner("next");
    expect(claim && table.finish(claim)).toBe(false);
    expect(table.begin(identity("a"))).toBeDefined();
  });

  it("are never pushed out by newer messages", () => {
    // All three entries have a delivery in progress, so none can be evicted and "d" finds no room.
    for (const id of ["a", "b", "c"]) table.begin(identity(id));
    expect(table.begin(identity("d"))).toBeUndefined();
  });
});

describe("what is on screen", () => {
  const message = (clientMsgId: string, status = "server-confirmed") =>
    ({ scopeKey: scope.scopeKey, conversationId: "chat", clientMsgId, status }) as ChatMessage;
  const row = (latestMessage: ChatMessage) =>
    ({ id: "chat", latestMessage }) as ConversationSummary;

  it("never notifies again", () => {
    const conversations = [row(message("head"))];
    const messages = [message("loaded"), message("unsent", "pending")];
    table.rememberSnapshot({ scope, generation: 1, conversations, messages });
    expect(table.begin(identity("head"))).toBeUndefined();
    expect(table.begin(identity("loaded"))).toBeUndefined();
    // Only server-confirmed messages are suppressed, so the pending one may still notify.
    expect(table.begin(identity("unsent"))).toBeDefined();
  });

  it("keeps the newest messages when there are more than it can remember", () => {
    const messages = ["1", "2", "3", "4", "5"].map((id) => message(id));
    // Suppressing never evicts, so the order of the walk decides what is kept: "5", "4" and "3"
    // take the three places and "2" finds none.
    table.rememberSnapshot({ scope, generation: 1, conversations: [], messages });
    expect(["5", "4", "3"].map((id) => table.isTerminal(identity(id)))).toEqual([true, true, true]);
    expect(table.isTerminal(identity("2"))).toBe(false);
  });
});
