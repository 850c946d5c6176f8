import { createContext, type ReactNode, useContext, useEffect, useMemo } from "react";
import type { SessionController } from "../../../core/session/SessionController";
import type { SessionPhase } from "../../../core/session/state/SessionSnapshot";
import type { GroupAdmissionDrafts } from "../../../core/social/workflows/GroupAdmissionDrafts";
import type { GroupManagementDrafts } from "../../../core/social/workflows/GroupManagementDrafts";
import { useStore } from "../../ui/page/useStore";
import { NativeGroupWorkflowStore } from "./NativeGroupWorkflowStore";

const WorkflowContext = createContext<NativeGroupWorkflowStore | undefined>(undefined);

export interface NativeGroupWorkflowProviderProps {
  readonly session: SessionController;
  readonly generation: number;
  readonly scopeKey: string;
  readonly children?: ReactNode;
}

/** Gives all signed-in screens the same group operations and drafts; another sign-in begins without any. */
export function NativeGroupWorkflowProvider({
  session,
  generation,
  scopeKey,
  children,
}: NativeGroupWorkflowProviderProps) {
  // Another sign-in needs another store.
  const store = useMemo(
    () => new NativeGroupWorkflowStore(session),
    [session, generation, scopeKey],
  );
  useEffect(() => {
    return store.attach();
  }, [store]);
  useEffect(() => {
    let phase: SessionPhase | undefined;
    return session.subscribe((snapshot) => {
      if (snapshot.phase === phase) return;
      phase = snapshot.phase;
      if (phase === "ready") store.hydratePendingJoins();
    });
  }, [session, store]);
  return <WorkflowContext value={store}>{children}</WorkflowContext>;
}

/** The store of the nearest provider; the calling screen is drawn again with every change of it. */
export function useGroupWorkflowStore(): NativeGroupWorkflowStore {
  const store = useContext(WorkflowContext);
  if (!store) throw new Error("Native group workflow provider is required");
  useStore(store);
  return store;
}

export interface NativeGroupDrafts {
  readonly management: GroupManagementDrafts;
  readonly admission: GroupAdmissionDrafts;
  /** To be called after a draft was changed. */
  readonly touch: () => void;
}

export function useNativeGroupDrafts(): NativeGroupDrafts {
  const { management, admission, touch } = useGroupWorkflowStore();
  return { management, admission, touch };
}
