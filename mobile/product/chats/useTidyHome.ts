import { useCallback, useEffect, useLayoutEffect } from "react";
import { isChatListFilter } from "../../../core/messages/chats/chatListFilter";
import { backButton } from "../../../platform/backButton";
import { useProduct } from "../../ui/page/productContext";
import type { ChatsHomeState } from "./ChatsHomeState";
import type { ChatRows } from "./useChatRows";

/** Closes what no longer fits: an open row or menu, and a folder that is gone. The back button closes the rest. */
export function useTidyHome(
  state: ChatsHomeState,
  { filter, shown, index, openFolder, isSearching }: ChatRows,
  organization: object | undefined,
  busy: boolean,
): void {
  const { active, ready, snapshot } = useProduct();
  const { selecting, openRow } = state.getSnapshot();

  // Any of these changes closes both, before the next press. Coming back does not: by then one may be open anew.
  useLayoutEffect(() => {
    if (!active) return undefined;
    return () => {
      state.closeSwipe();
      state.closeMenu();
    };
  }, [state, selecting, active, ready, snapshot.generation, busy, filter]);
  useEffect(
    () =>
      state.search.subscribe(() => {
        state.closeSwipe();
        state.closeMenu();
      }),
    [state],
  );
  // Asked again for every list.
  useEffect(() => {
    if (openRow !== undefined && !index.has(openRow)) state.closeSwipe();
  }, [state, openRow, shown, index]);

  const isFolder = !isChatListFilter(filter);
  useEffect(() => {
    if (organization && isFolder && !openFolder) state.leaveLostFolder();
  }, [state, organization, isFolder, openFolder]);

  const takesBack = active && (isFolder || selecting || isSearching);
  const leave = useCallback(() => {
    if (state.getSnapshot().selecting) state.setSelecting(false);
    else if (state.search.getText() !== "") state.search.setText("");
    else state.closeFolder();
    return true;
  }, [state]);
  useEffect(() => {
    return takesBack ? backButton.subscribe(leave) : undefined;
  }, [takesBack, leave]);
}
