import type { ProductRoute } from "./contracts";

/** The pages that exist. Whatever is not listed here is reachable from nowhere. */
export const AVAILABLE_SCREENS = [
  "root",
  "chat",
  "chat-search",
  "message-edit",
  "chat-folders",
  "chat-folder-edit",
  "chat-folder-members",
  "private-note",
  "new-chat",
  "add-contact",
  "contact-match",
  "requests",
  "contact",
  "create-group",
  "account",
  "appearance",
] as const satisfies readonly ProductRoute["kind"][];

export type AvailableScreen = (typeof AVAILABLE_SCREENS)[number];
export type AvailableRoute = Extract<ProductRoute, { kind: AvailableScreen }>;

/** Whether a page can be opened: rows and buttons that lead to any other are not shown. */
export function hasScreen(kind: ProductRoute["kind"]): kind is AvailableScreen {
  return (AVAILABLE_SCREENS as readonly string[]).includes(kind);
}
