import type {
  NavigationAction,
  NavigationState,
  PageEntry,
  ProductRoute,
  Tab,
} from "../ui/page/contracts";

/** From left to right; a step to the right is a step forward. */
export const TABS = ["chats", "contacts", "settings"] as const satisfies readonly Tab[];

type Stack = readonly PageEntry[];
type ActionOf<Type extends NavigationAction["type"]> = Extract<NavigationAction, { type: Type }>;

export function initialNavigation(): NavigationState {
  const root = (key: number): Stack => [{ key, route: { kind: "root" } }];
  return {
    tab: "chats",
    visitedTabs: ["chats"],
    sequence: 3,
    direction: 1,
    stacks: { chats: root(0), contacts: root(1), settings: root(2) },
  };
}

export const frontStack = ({ stacks, tab }: NavigationState): Stack => stacks[tab];
export const frontPage = (state: NavigationState): PageEntry | undefined =>
  frontStack(state).at(-1);
export const showsTabBar = (state: NavigationState): boolean => frontStack(state).length === 1;

/** The pages of a tab that are drawn, the lowest first; one that is leaving stays until it has left. */
export function pageLayers(state: NavigationState, tab: Tab): Stack {
  if (!state.visitedTabs.includes(tab)) return [];
  const { motion } = state;
  const isLeaving = tab === state.tab && motion?.kind === "exit";
  return isLeaving ? [...state.stacks[tab], motion.entry] : state.stacks[tab];
}

/** The next state; the very same one where nothing changes. */
export function navigate(state: NavigationState, action: NavigationAction): NavigationState {
  if (action.type === "finish-motion") {
    return action.motion === state.motion ? { ...state, motion: undefined } : state;
  }
  const next = follow(state, action);
  if (next === state) return state;
  if (next.tab !== state.tab || action.type === "left-group") {
    const isNew = !next.visitedTabs.includes(next.tab);
    const visitedTabs = isNew ? [...next.visitedTabs, next.tab] : next.visitedTabs;
    return { ...next, visitedTabs, motion: undefined };
  }
  const before = frontPage(state);
  const after = frontPage(next);
  if (!before || !after || before.key === after.key) return next;
  const motion =
    next.direction === 1
      ? ({ kind: "enter", entry: after, underlayKey: before.key } as const)
      : ({ kind: "exit", entry: before, underlayKey: after.key } as const);
  return { ...next, motion };
}

function follow(
  state: NavigationState,
  action: Exclude<NavigationAction, { type: "finish-motion" }>,
): NavigationState {
  switch (action.type) {
    case "tab":
      return changeTab(state, action.tab);
    case "push":
      return push(state, action.route);
    case "replace":
      return replace(state, action.route);
    case "back":
      return back(state, action);
    case "open-chat":
      return openChat(state, action);
    case "close-user-chat":
      return closeUserChat(state, action);
    case "left-group":
      return leaveGroup(state, action);
    case "open-incoming-requests":
      return openIncomingRequests(state, action);
    case "folder-created":
      return closeCreatedFolder(state, action);
    case "group-created":
      return openCreatedGroup(state, action);
    case "friend-request-draft":
      return keepDraft(state, action);
    case "conversation-assets-category":
      return showCategory(state, action);
  }
}

function changeTab(state: NavigationState, tab: Tab): NavigationState {
  if (tab === state.tab) return state;
  const isForward = TABS.indexOf(tab) > TABS.indexOf(state.tab);
  return { ...state, tab, direction: isForward ? 1 : -1 };
}

function withStack(state: NavigationState, stack: Stack): NavigationState {
  return { ...state, stacks: { ...state.stacks, [state.tab]: stack } };
}

function push(state: NavigationState, route: ProductRoute): NavigationState {
  const entry = { key: state.sequence, route };
  return {
    ...withStack(state, [...frontStack(state), entry]),
    sequence: state.sequence + 1,
    direction: 1,
  };
}

function replace(state: NavigationState, route: ProductRoute): NavigationState {
  const stack = frontStack(state);
  if (stack.length === 1) return push(state, route);
  const rest = stack.slice(0, -1);
  // A scanned code fills the search page that the scanner was opened from.
  const wasScanned = route.kind === "add-contact" && stack.at(-1)?.route.kind === "scan-qr";
  if (wasScanned && rest.at(-1)?.route.kind === "add-contact") rest.pop();
  return push(withStack(state, rest), route);
}

function back(state: NavigationState, { pageKey }: ActionOf<"back">): NavigationState {
  const stack = frontStack(state);
  const top = stack.at(-1);
  const below = stack.at(-2);
  if (!top || (pageKey !== undefined && pageKey !== top.key)) return state;
  if (!below) return state.tab === "chats" ? state : { ...state, tab: "chats", direction: -1 };
  const rest = stack.slice(0, -1);
  if (top.route.kind === "contact-match" && below.route.kind === "add-contact") {
    rest[rest.length - 1] = { ...below, route: { ...below.route, draft: top.route.draft } };
  }
  return { ...withStack(state, rest), direction: -1 };
}

function openChat(
  state: NavigationState,
  { conversation, focusMessageId }: ActionOf<"open-chat">,
): NavigationState {
  const stack = frontStack(state);
  const { sequence } = state;
  const focus = focusMessageId === undefined ? {} : { focusMessageId, focusToken: sequence };
  const position = stack.findIndex(
    ({ route }) => route.kind === "chat" && route.conversation.id === conversation.id,
  );
  const found = stack[position];
  if (found?.route.kind !== "chat") return push(state, { kind: "chat", conversation, ...focus });

  const isChanged = focusMessageId !== undefined;
  const isTop = position === stack.length - 1;
  if (isTop && !isChanged) return state;
  const page = isChanged ? { ...found, route: { ...found.route, ...focus } } : found;
  return {
    ...withStack(state, [...stack.slice(0, position), page]),
    sequence: isChanged ? sequence + 1 : sequence,
    direction: isTop ? state.direction : -1,
  };
}

function closeUserChat(
  state: NavigationState,
  { userId }: ActionOf<"close-user-chat">,
): NavigationState {
  const keep = (stack: Stack) =>
    stack.filter(({ route }, index) => index === 0 || !isOfUser(route, userId));
  const { chats, contacts, settings } = state.stacks;
  const stacks = { chats: keep(chats), contacts: keep(contacts), settings: keep(settings) };
  const isSame = TABS.every((tab) => stacks[tab].length === state.stacks[tab].length);
  return isSame ? state : { ...state, stacks, direction: -1 };
}

function leaveGroup(state: NavigationState, { groupId }: ActionOf<"left-group">): NavigationState {
  const { chats, contacts, settings } = state.stacks;
  const cut = (stack: Stack) => {
    const position = stack.findIndex(({ route }) => isOfGroup(route, groupId));
    return position === -1 ? stack : stack.slice(0, position);
  };
  return {
    ...state,
    tab: "chats",
    direction: -1,
    stacks: { chats: chats.slice(0, 1), contacts: cut(contacts), settings: cut(settings) },
  };
}

function openIncomingRequests(
  state: NavigationState,
  { groupId }: ActionOf<"open-incoming-requests">,
): NavigationState {
  const route: ProductRoute =
    groupId === undefined
      ? { kind: "requests" }
      : { kind: "group-applications", groupId, direction: "incoming" };
  const contacts: NavigationState = { ...state, tab: "contacts" };
  const isOpen = frontPage(contacts)?.route.kind === route.kind;
  return isOpen ? replace(contacts, route) : push(contacts, route);
}

function closeCreatedFolder(
  state: NavigationState,
  { pageKey }: ActionOf<"folder-created">,
): NavigationState {
  const stack = frontStack(state);
  const top = stack.at(-1);
  const editor = stack.at(-2)?.route;
  const isCreated =
    top?.key === pageKey &&
    top.route.kind === "chat-folder-members" &&
    top.route.creating &&
    editor?.kind === "chat-folder-edit" &&
    editor.folderId === top.route.folderId;
  return isCreated ? { ...withStack(state, stack.slice(0, -2)), direction: -1 } : state;
}

function openCreatedGroup(
  state: NavigationState,
  { pageKey, conversation }: ActionOf<"group-created">,
): NavigationState {
  if (frontPage(state)?.key !== pageKey) return state;
  const chat = replace(state, { kind: "chat", conversation });
  return push(chat, { kind: "group", groupId: conversation.recipient.id });
}

function keepDraft(
  state: NavigationState,
  { pageKey, draft }: ActionOf<"friend-request-draft">,
): NavigationState {
  const top = frontPage(state);
  if (top?.key !== pageKey || top.route.kind !== "contact-match") return state;
  if (top.route.user.id !== draft.userId) return state;
  return withTopRoute(state, top, { ...top.route, draft });
}

function showCategory(
  state: NavigationState,
  action: ActionOf<"conversation-assets-category">,
): NavigationState {
  const top = frontPage(state);
  if (top?.route.kind !== "conversation-assets") return state;
  const { conversation } = top.route;
  if (conversation.id !== action.conversationId) return state;
  const hasGroups = conversation.recipient.kind === "user";
  const category = action.category === "groups" && !hasGroups ? "media" : action.category;
  if (category === top.route.category) return state;
  return withTopRoute(state, top, { ...top.route, category });
}

function withTopRoute(state: NavigationState, top: PageEntry, route: ProductRoute) {
  return withStack(state, [...frontStack(state).slice(0, -1), { key: top.key, route }]);
}

function isOfGroup(route: ProductRoute, groupId: string): boolean {
  if ("groupId" in route && route.groupId === groupId) return true;
  if (!("conversation" in route)) return false;
  const { kind, id } = route.conversation.recipient;
  return kind === "group" && id === groupId;
}

function isOfUser(route: ProductRoute, userId: string): boolean {
  if ("contact" in route) return route.contact.userId === userId;
  if (!("conversation" in route)) return false;
  const { kind, id } = route.conversation.recipient;
  return kind === "user" && id === userId;
}
