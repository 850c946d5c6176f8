import type { AccountPreferences } from "../core/api/accountRecords";

/** What one window of the app does and the others of this browser have to follow. */
export type WindowNews =
  | { readonly kind: "signed-out"; readonly scopeKey: string }
  /** Another sign-in is kept on this device, or none any more. */
  | { readonly kind: "kept-sign-in" }
  /** What the device keeps for all accounts was written. */
  | { readonly kind: "appearance" | "recent-servers" }
  /** Friends were deleted or friend requests taken off the list. */
  | { readonly kind: "contacts"; readonly scopeKey: string }
  | {
      readonly kind: "preferences";
      readonly scopeKey: string;
      readonly preferences: AccountPreferences;
    };

/** The app's other windows in this browser. A phone has none. */
export interface OtherWindowsDoor {
  readonly tell: (news: WindowNews) => void;
  readonly subscribe: (listener: (news: WindowNews) => void) => () => void;
}
