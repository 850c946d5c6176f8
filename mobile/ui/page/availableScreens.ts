import type { ProductRoute } from "./contracts";

type Kinds = readonly ProductRoute["kind"][];

/** Pages that come with the app; how each is drawn stands in `mobile/product/pages/screens.tsx`. */
export const FIRST_SCREENS = [
  "root",
  "chat",
  "chat-search",
  "message-edit",
  "chat-folders",
  "chat-folder-edit",
  "chat-folder-members",
  "private-note",
  "new-chat",
] as const satisfies Kinds;

/** Drawn by `contactScreens.tsx`. */
export const CONTACT_SCREENS = [
  "add-contact",
  "contact-match",
  "requests",
  "contact",
  "blocked",
  "conversation-assets",
  "contact-share",
  "group-share",
  "my-qr",
  "scan-qr",
] as const satisfies Kinds;

/** Drawn by `groupScreens.tsx`. */
export const GROUP_SCREENS = [
  "create-group",
  "public-groups",
  "groups",
  "group",
  "members",
  "group-member",
  "join-group",
  "group-match",
  "group-applications",
  "group-application",
  "group-join-rule",
  "group-management",
  "group-edit",
  "group-avatar",
] as const satisfies Kinds;

/** Drawn by `settingsScreens.tsx`. */
export const SETTINGS_SCREENS = [
  "account",
  "appearance",
  "background-help",
  "notifications",
  "privacy",
  "language",
  "profile",
  "password",
  "devices",
  "server",
  "safety",
  "report",
  "delete-account",
] as const satisfies Kinds;

/** The pages that exist. Whatever is not listed here is reachable from nowhere. */
const AVAILABLE_SCREENS = [
  ...FIRST_SCREENS,
  ...CONTACT_SCREENS,
  ...GROUP_SCREENS,
  ...SETTINGS_SCREENS,
] as const;

export type AvailableScreen = (typeof AVAILABLE_SCREENS)[number];

/** Whether a page can be opened: rows and buttons that lead to any other are not shown. */
export function hasScreen(kind: ProductRoute["kind"]): kind is AvailableScreen {
  return (AVAILABLE_SCREENS as readonly string[]).includes(kind);
}
