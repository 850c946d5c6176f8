import { memo, type ReactNode } from "react";
import { SafetyConsentGate } from "../settings/safety/SafetyConsentGate";
import { DrawingBoundary } from "../ui/DrawingBoundary";
import { FeedbackLayer } from "../ui/feedback/FeedbackLayer";
import type { ProductContextValue } from "../ui/page/contracts";
import { ProductContext } from "../ui/page/productContext";

export interface RetainedPageContentProps {
  readonly value: ProductContextValue;
  /** The page's tab is not in front. */
  readonly inactiveTab: boolean;
  /** The page leaves, or lies under one that comes or goes. */
  readonly exiting: boolean;
  /** A list behind other pages: drawn again only for what changes the list. */
  readonly paused: boolean;
  /** The list of chats, where the app begins. */
  readonly chatHome: boolean;
  /** The first page of a tab: nothing lies under it. */
  readonly isRoot: boolean;
  /** Height at the bottom that notices keep clear of. */
  readonly bottomInset: number;
  /** Draws the screen; taken anew whenever the page is drawn. */
  readonly render: () => ReactNode;
}

/** The content of a page. It stands still while the page moves. */
export const RetainedPageContent = memo(function RetainedPageContent({
  value,
  chatHome,
  isRoot,
  bottomInset,
  render,
}: RetainedPageContentProps) {
  return (
    <ProductContext value={value}>
      <DrawingBoundary onBack={isRoot ? undefined : value.back}>
        <FeedbackLayer active={value.active} bottomInset={bottomInset}>
          {render()}
          {value.active ? <SafetyConsentGate chatHome={chatHome} /> : null}
        </FeedbackLayer>
      </DrawingBoundary>
    </ProductContext>
  );
}, isSamePage);

function isSamePage(before: RetainedPageContentProps, after: RetainedPageContentProps): boolean {
  if (after.exiting) return true;
  if (!before.paused || !after.paused) return false;
  const [a, b] = [before.value, after.value];
  return (
    a.active === b.active &&
    a.session === b.session &&
    a.snapshot.generation === b.snapshot.generation &&
    a.snapshot.phase === b.snapshot.phase &&
    before.inactiveTab === after.inactiveTab &&
    (after.inactiveTab || a.snapshot.conversations === b.snapshot.conversations) &&
    a.pendingFriendRequests === b.pendingFriendRequests &&
    a.deletedFriends === b.deletedFriends &&
    a.snapshot.messageDeletionRevision === b.snapshot.messageDeletionRevision &&
    a.snapshot.groupsRevision === b.snapshot.groupsRevision
  );
}
