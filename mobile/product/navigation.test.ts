import { describe, expect, it } from "vitest";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import type { NavigationAction, NavigationState, ProductRoute, Tab } from "../ui/page/contracts";
import { NavigationStore } from "./NavigationStore";
import { initialNavigation, navigate, pageLayers, showsTabBar } from "./navigation";

const chat = (kind: "user" | "group", id: string): ConversationSummary => ({
  id: `c-${id}`,
  title: id,
  unreadCount: 0,
  recipient: { kind, id },
});
const ann = chat("user", "ann");
const team = chat("group", "team");
const draft = { userId: "u1", message: "Hi", sent: false };
const match = {
  kind: "contact-match",
  user: { id: "u1", username: "u1", displayName: "U", openImUserId: "im1" },
  relationship: { isFriend: false, isBlocked: false },
  draft,
} as const satisfies ProductRoute;

const navigated = (...actions: NavigationAction[]): NavigationState =>
  actions.reduce(navigate, initialNavigation());
const push = (route: ProductRoute): NavigationAction => ({ type: "push", route });
const tab = (name: Tab): NavigationAction => ({ type: "tab", tab: name });
const kinds = (state: NavigationState, name: Tab = state.tab) =>
  state.stacks[name].map(({ route }) => route.kind).join(" ");

describe("navigation", () => {
  it.each<[string, NavigationState, NavigationAction]>([
    ["back on the first page", navigated(), { type: "back" }],
    ["the tab in front", navigated(tab("settings")), tab("settings")],
    [
      "back with a page that is no longer on top",
      navigated(push({ kind: "groups" })),
      { type: "back", pageKey: 99 },
    ],
    [
      "the chat on top",
      navigated({ type: "open-chat", conversation: ann }),
      { type: "open-chat", conversation: ann },
    ],
    [
      "closing the chat of someone who has none open",
      navigated(push({ kind: "groups" })),
      { type: "close-user-chat", userId: "ann" },
    ],
    [
      "the end of another motion",
      navigated(push({ kind: "groups" })),
      {
        type: "finish-motion",
        motion: { kind: "enter", entry: { key: 3, route: { kind: "groups" } }, underlayKey: 0 },
      },
    ],
    [
      "a draft for someone else",
      navigated(push(match)),
      { type: "friend-request-draft", pageKey: 3, draft: { ...draft, userId: "u2" } },
    ],
    [
      "a folder that was not being created",
      navigated(
        push({ kind: "chat-folder-edit", folderId: "f" }),
        push({ kind: "chat-folder-members", folderId: "f", creating: false }),
      ),
      { type: "folder-created", pageKey: 4 },
    ],
  ])("stays the very same after %s", (_, state, action) => {
    expect(navigate(state, action)).toBe(state);
  });

  it("moves pages in and out, and keeps the leaving one until its motion ends", () => {
    const open = navigated(push({ kind: "groups" }));
    expect(open.motion).toMatchObject({ kind: "enter", entry: { key: 3 }, underlayKey: 0 });
    expect(showsTabBar(open)).toBe(false);

    const closing = navigate(open, { type: "back" });
    expect(closing.motion).toMatchObject({ kind: "exit", entry: { key: 3 }, underlayKey: 0 });
    expect(pageLayers(closing, "chats").map(({ key }) => key)).toEqual([0, 3]);
    if (!closing.motion) throw new Error("no motion");
    const closed = navigate(closing, { type: "finish-motion", motion: closing.motion });
    expect(pageLayers(closed, "chats").map(({ key }) => key)).toEqual([0]);
    expect(closed.motion).toBeUndefined();
  });

  it("draws a tab from its first visit on, and changes tabs without a page motion", () => {
    expect(pageLayers(navigated(), "contacts")).toEqual([]);
    const state = navigated(push({ kind: "groups" }), tab("settings"), tab("chats"));
    expect(state).toMatchObject({ visitedTabs: ["chats", "settings"], direction: -1 });
    expect(state.motion).toBeUndefined();
    expect(navigate(navigated(tab("contacts")), { type: "back" })).toMatchObject({ tab: "chats" });
  });

  it("replaces the page on top, never the first one, and lets a scanned code fill the search page", () => {
    const replace = (route: ProductRoute): NavigationAction => ({ type: "replace", route });
    expect(kinds(navigated(replace({ kind: "groups" })))).toBe("root groups");
    const other = navigated(push({ kind: "groups" }), replace({ kind: "blocked" }));
    expect(kinds(other)).toBe("root blocked");
    expect(other.motion).toMatchObject({ kind: "enter", underlayKey: 3 });
    const scanned = navigated(
      push({ kind: "add-contact" }),
      push({ kind: "scan-qr" }),
      replace({ kind: "add-contact", username: "ann" }),
    );
    expect(kinds(scanned)).toBe("root add-contact");
  });

  it("takes the draft of a friend request back to the search page", () => {
    const newest = { ...draft, message: "Hello" };
    const state = navigated(
      push({ kind: "add-contact" }),
      push(match),
      { type: "friend-request-draft", pageKey: 4, draft: newest },
      { type: "back" },
    );
    expect(state.stacks.chats.at(-1)).toEqual({
      key: 3,
      route: { kind: "add-contact", draft: newest },
    });
  });

  it("goes back to a chat that is open further down, and moves to a message each time it is asked", () => {
    const open = navigated(
      { type: "open-chat", conversation: ann },
      push({ kind: "chat-search", conversation: ann }),
      push({ kind: "groups" }),
    );
    const returned = navigate(open, { type: "open-chat", conversation: { ...ann, title: "new" } });
    expect(returned).toMatchObject({
      sequence: open.sequence,
      motion: { kind: "exit", entry: { key: 5 } },
    });
    expect(kinds(returned)).toBe("root chat");
    expect(returned.stacks.chats.at(-1)).toBe(open.stacks.chats[1]);

    const ask = { type: "open-chat", conversation: ann, focusMessageId: "m" } as const;
    const first = navigate(returned, ask);
    const second = navigate(first, ask);
    const tokens = [first, second].map(({ stacks }) => stacks.chats.at(-1)?.route);
    expect(tokens).toMatchObject([{ focusToken: 6 }, { focusToken: 7 }]);
    expect(second.stacks.chats.at(-1)?.key).toBe(3);
    expect(navigated(ask).stacks.chats.at(-1)).toMatchObject({ key: 3, route: { focusToken: 3 } });
  });

  it("closes every page of a deleted friend and keeps the others", () => {
    const contact = { userId: "ann", displayName: "Ann" };
    const state = navigated(
      { type: "open-chat", conversation: ann },
      push({ kind: "contact", contact }),
      tab("contacts"),
      push({ kind: "contact", contact }),
      push({ kind: "groups" }),
      { type: "close-user-chat", userId: "ann" },
    );
    expect([kinds(state, "chats"), kinds(state, "contacts")]).toEqual(["root", "root groups"]);
  });

  it("returns to the chats from a group that was left", () => {
    const state = navigated(
      { type: "open-chat", conversation: team },
      tab("contacts"),
      push({ kind: "groups" }),
      push({ kind: "group", groupId: "team" }),
      push({ kind: "members", groupId: "team" }),
      { type: "left-group", groupId: "team" },
    );
    expect(state).toMatchObject({ tab: "chats", direction: -1 });
    expect([kinds(state, "chats"), kinds(state, "contacts")]).toEqual(["root", "root groups"]);
    expect(state.motion).toBeUndefined();
  });

  it("opens the requests once, and closes the pages of a folder that was created", () => {
    const requests = { type: "open-incoming-requests" } as const;
    expect(kinds(navigated(requests, requests))).toBe("root requests");
    const group = { ...requests, groupId: "team" };
    expect(kinds(navigated(requests, group))).toBe("root requests group-applications");
    const created = navigated(
      push({ kind: "chat-folder-edit", folderId: "f" }),
      push({ kind: "chat-folder-members", folderId: "f", creating: true }),
      { type: "folder-created", pageKey: 4 },
    );
    expect(kinds(created)).toBe("root");
  });

  it("opens a new group's profile over its chat, unless the person has moved on", () => {
    const created = (pageKey: number) =>
      navigated(push({ kind: "new-chat" }), push({ kind: "create-group" }), {
        type: "group-created",
        pageKey,
        conversation: team,
      });
    expect(kinds(created(4))).toBe("root new-chat chat group");
    expect(kinds(navigate(created(4), { type: "back" }))).toBe("root new-chat chat");
    expect(kinds(created(3))).toBe("root new-chat create-group");
  });

  it.each([
    ["a group", team, "media"],
    ["a friend", ann, "groups"],
  ] as const)("shows groups in common of %s as %s", (_, conversation, category) => {
    const state = navigated(
      push({ kind: "conversation-assets", conversation, category: "files" }),
      {
        type: "conversation-assets-category",
        conversationId: conversation.id,
        category: "groups",
      },
    );
    expect(state.stacks.chats.at(-1)?.route).toMatchObject({ category });
  });
});

it("keeps a page whose place another takes until it is covered", () => {
  const navigation = new NavigationStore();
  const kinds = () =>
    navigation.layers(navigation.getSnapshot(), "chats").map(({ route }) => route.kind);
  navigation.dispatch(push({ kind: "new-chat" }));
  navigation.dispatch(push({ kind: "create-group" }));
  navigation.dispatch({ type: "replace", route: { kind: "account" } });
  expect(kinds()).toEqual(["root", "new-chat", "create-group", "account"]);

  const { motion } = navigation.getSnapshot();
  if (motion) navigation.dispatch({ type: "finish-motion", motion });
  expect(kinds()).toEqual(["root", "new-chat", "account"]);
});
