/*
 * Ties one ChatHistory to the life of the mounted chat page. Changes in the page and the session
 * make it follow, pause or clear, and unmounting closes it. The platform's reports on whether the
 * app is in front are written to the page's state and come back here as appActive. A separate
 * session subscription invalidates the history's timer.
 */
import { useEffect, useState } from "react";
import { appState } from "../../platform/appState";
import { mobileMonotonicClock } from "../shell/device/clock";
import type { ChatPageValue } from "../ui/page/contracts";
import { ChatHistory } from "./state/ChatHistory";
import type { ChatPage } from "./state/ChatPage";
import type { ChatState } from "./state/chatState";

/** Keeps the chat's history loaded while its page is shown. */
export function useChatHistory(
  page: ChatPage,
  { active, ready, snapshot }: ChatPageValue,
  { appActive, historyInitialized }: ChatState,
  clearedThrough: number,
): ChatHistory {
  const [history] = useState(() => new ChatHistory(page, mobileMonotonicClock()));
  const { phase, recoveryRevision, messageDeletionRevision } = snapshot;

  // Any of them may let the chat load what it needs.
  useEffect(() => {
    history.follow();
  }, [
    history,
    active,
    ready,
    appActive,
    phase,
    recoveryRevision,
    messageDeletionRevision,
    historyInitialized,
  ]);
  useEffect(() => {
    if (!active) history.pause();
  }, [history, active]);
  useEffect(() => () => history.close(), [history]);
  useEffect(
    () =>
      appState.subscribe((isActive) => {
        // Runs even when the page already knows that the app has left, since the check for a
        // repeated report comes after it.
        if (!isActive) history.leaveFront();
        const { appActive: wasActive, calendarRevision } = page.getSnapshot();
        if (isActive === wasActive) return;
        // Counts returns only: leaving at 4 keeps 4, and coming back makes it 5.
        const revision = isActive ? calendarRevision + 1 : calendarRevision;
        page.change({ appActive: isActive, calendarRevision: revision });
      }),
    [history, page],
  );
  useEffect(() => {
    return invalidateTimer(page, history);
  }, [page, history]);

  // Starting from the current value keeps a clearing from before the mount from emptying the new
  // history; afterwards only a higher value does so.
  const [seenCleared, setSeenCleared] = useState(clearedThrough);
  useEffect(() => {
    if (clearedThrough <= seenCleared) return;
    setSeenCleared(clearedThrough);
    history.clear();
  }, [history, clearedThrough, seenCleared]);
  return history;
}

/** A measurement means nothing once messages were lost or the login changed during it. */
function invalidateTimer(page: ChatPage, { timer }: ChatHistory): () => void {
  let previous = page.session.snapshot;
  return page.session.subscribe((next) => {
    const { id, recipient } = page.conversation;
    // The list is searched only while the timer has a snapshot and the list is a new object.
    const hasVanished =
      timer.snapshot !== undefined &&
      next.conversations !== previous.conversations &&
      !next.conversations.some((row) => row.id === id);
    const isGroupChange =
      recipient.kind === "group" && next.groupsRevision !== previous.groupsRevision;
    if (
      next.generation !== previous.generation ||
      (previous.phase === "ready" && next.phase !== "ready") ||
      next.messageDeletionRevision !== previous.messageDeletionRevision ||
      isGroupChange ||
      hasVanished
    ) {
      timer.invalidate();
    }
    // Moves on even when nothing was invalidated, so that each update is compared with the one
    // just before it and no difference counts twice.
    previous = next;
  });
}
