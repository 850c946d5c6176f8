import { expect, it } from "vitest";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type { Contact } from "../../../core/social/contacts/contacts";
import { inKeptOrder } from "../../../lib/keptOrder";
import {
  conversationTargets,
  recipientKey,
  type ShareDirectory,
  searchShareTargets,
  withContactTargets,
} from "./shareTargets";

const chat = (id: string, userId: string, more: Partial<ConversationSummary> = {}) =>
  ({
    id,
    title: userId,
    recipient: { kind: "user", id: userId },
    unreadCount: 0,
    ...more,
  }) as ConversationSummary;
const friend = (userId: string, remark?: string) =>
  ({ userId, displayName: userId, ...(remark && { remark }) }) as Contact;
const directory: ShareDirectory = {
  title: (target, fallback, remark) => (target.id === "ann" ? "Mum" : (remark ?? fallback)),
  originalTitle: (_, fallback) => fallback,
};

const list = (mode: "contact" | "forward") =>
  withContactTargets(
    conversationTargets(
      directory,
      mode,
    )([
      chat("1", "ann"),
      chat("2", "ben", { historyCleared: true }),
      chat("3", "cleo", { pinned: true } as Partial<ConversationSummary>),
      chat("4", "", { historyCleared: true, recipient: { kind: "group", id: "club" } }),
    ]),
    [friend("ann"), friend("ben", "Benny"), friend("dan")],
    directory,
    mode,
  );

it("lists every group, and every person once: by the chat, or as a friend without one", () => {
  expect(new Set(list("forward").map(({ key }) => key))).toEqual(
    new Set(["c:1", "c:3", "c:4", "u:ben", "u:dan"]),
  );
  expect(list("contact").find(({ key }) => key === "user:ben")?.title).toBe("Benny");
  expect(list("forward").find(({ key }) => key === "u:ben")?.title).toBe("ben");
});

it("finds them by the name shown and by their own", () => {
  const targets = list("forward");
  const search = searchShareTargets(targets);
  expect(search("  ")).toBe(targets);
  expect(search(" mum").map(({ key }) => key)).toEqual(["c:1"]);
  expect(search("ANN").map(({ key }) => key)).toEqual(["c:1"]);
  expect(search("nobody")).toEqual([]);
});

it("leaves everybody where they were seen, whoever writes meanwhile", () => {
  const seen = new Set<string>();
  const friends = [friend("ann"), friend("ben"), friend("cleo")];
  const shown = (...ids: string[]) => {
    const chats = conversationTargets(directory, "forward")(ids.map((id) => chat(id, id)));
    const targets = withContactTargets(chats, friends, directory, "forward");
    return inKeptOrder(targets, seen, recipientKey).map(({ key }) => key);
  };
  expect(shown("dan", "ann")).toEqual(["c:dan", "c:ann", "u:ben", "u:cleo"]);
  expect(shown("eve", "cleo", "ann", "dan")).toEqual([
    ...["c:dan", "c:ann", "u:ben", "c:cleo"],
    "c:eve",
  ]);
});
