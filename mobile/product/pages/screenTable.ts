import type { ReactNode } from "react";
import type { ChatMemory } from "../../chat/state/ChatMemory";
import type { NavigationAction, ProductRoute, Tab } from "../../ui/page/contracts";

/** What a screen needs of its page beside the product context. */
export interface ScreenNeeds {
  readonly tab: Tab;
  readonly pageKey: number;
  readonly generation: number;
  /** The page is the top page of the front tab. */
  readonly isTop: boolean;
  /** The page is coming in. */
  readonly entering: boolean;
  /** Height at the bottom that lists scroll under. */
  readonly bottomInset: number;
  readonly topInset: number;
  readonly memoryOf: (conversationId: string) => ChatMemory;
  readonly dispatch: (action: NavigationAction) => void;
}

/** How each kind of page is drawn. */
export type ScreenTable<Kind extends ProductRoute["kind"]> = {
  readonly [K in Kind]: (route: Extract<ProductRoute, { kind: K }>, page: ScreenNeeds) => ReactNode;
};
