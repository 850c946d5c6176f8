import { useCallback, useEffect, useRef, useState } from "react";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { organizationTargetKey } from "../../../core/messages/chats/chatOrganization";
import type { ChatOrganizationTarget } from "../../../core/messages/organizationRecords";
import {
  type FolderHydrationProgress,
  OrganizationFolderHydrationScheduler,
} from "../../../core/session/chat/folderHydration";
import type { SessionController } from "../../../core/session/SessionController";
import { useProduct } from "../../ui/page/productContext";
import { useLatest } from "../../ui/page/useLatest";

type Targets = readonly ChatOrganizationTarget[];

export interface FolderHydrationInput {
  /** The folders whose chats should be there. */
  readonly folders: readonly { readonly targets: Targets }[];
  readonly findMissing: (
    targets: Targets,
    conversations: readonly ConversationSummary[],
    left?: ReadonlySet<string>,
  ) => Targets;
  readonly session: SessionController;
  readonly generation: number;
  readonly ready: boolean;
  readonly active: boolean;
}

const IDLE: FolderHydrationProgress = { completed: 0, total: 0, failed: [] };

/** One for each session, so that no more chats open at once than one list may open. */
const schedulers = new WeakMap<SessionController, OrganizationFolderHydrationScheduler>();

/** Opens the chats of folders that the list of chats does not hold yet. */
export function useFolderHydration(input: FolderHydrationInput) {
  const { session, generation, ready, active } = input;
  const { conversations, leftGroupIds } = useProduct().snapshot;
  const [status, setStatus] = useState(IDLE);
  const [attempt, setAttempt] = useState(0);
  const latest = useLatest({ ...input, conversations });
  const newestRun = useRef(0);
  const wanted = JSON.stringify(
    input.folders.map(({ targets }) => targets.map(organizationTargetKey)),
  );

  // The text stands for the folders; a new attempt opens again.
  useEffect(() => {
    newestRun.current += 1;
    const run = newestRun.current;
    const { folders, findMissing, conversations } = latest.current;
    const missing =
      ready && active
        ? folders.map(({ targets }) => ({
            targets: findMissing(targets, conversations, leftGroupIds),
          }))
        : [];
    if (missing.every(({ targets }) => targets.length === 0)) {
      setStatus(IDLE);
      return undefined;
    }
    const isCurrent = () => {
      const { snapshot } = session;
      return (
        run === newestRun.current &&
        snapshot.generation === generation &&
        snapshot.phase === "ready"
      );
    };
    const work = schedulerOf(session).replaceFolders(
      missing,
      (target) => session.openConversation(target, { isCurrent }),
      isCurrent,
      setStatus,
      "status",
    );
    return () => {
      newestRun.current += 1;
      work.cancel();
    };
  }, [wanted, session, generation, ready, active, attempt, leftGroupIds, latest]);

  return {
    /** Without those that came in another way meanwhile. */
    failed: input.findMissing(status.failed, conversations),
    busy: status.completed < status.total,
    retry: useCallback(() => setAttempt((count) => count + 1), []),
  };
}

function schedulerOf(session: SessionController): OrganizationFolderHydrationScheduler {
  const known = schedulers.get(session);
  if (known) return known;
  const scheduler = new OrganizationFolderHydrationScheduler();
  schedulers.set(session, scheduler);
  return scheduler;
}
