import type { ProductRoute } from "../../ui/page/contracts";

/** The pages that a browser fetches after the first ones, by the file that draws them. */
type Kinds = readonly ProductRoute["kind"][];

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
