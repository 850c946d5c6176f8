import type { SessionPhase } from "../../../core/session/state/SessionSnapshot";
import { useLocale } from "../../i18n/LocaleContext";
import type { ChatHistoryActivity } from "../../ui/lists/ChatHistoryActivity";
import { MainHeader, type MainHeaderProps } from "../../ui/MainHeader";
import { PHASE_LABELS } from "../../ui/page/texts";
import { useStore } from "../../ui/page/useStore";

export interface ChatListHeaderProps
  extends Omit<MainHeaderProps, "updating" | "resetUpdating" | "status"> {
  readonly active: boolean;
  readonly phase: SessionPhase;
  /** Histories that are being prepared. */
  readonly history: ChatHistoryActivity;
  /** The screen itself reads. */
  readonly reading: boolean;
}

const BUSY_PHASES: readonly SessionPhase[] = [
  "logging-in",
  "connecting",
  "reconnecting",
  "logging-out",
];

/** The title of the chats, or what the connection is doing. */
export function ChatListHeader({
  active,
  phase,
  history,
  reading,
  ...header
}: ChatListHeaderProps) {
  const { t } = useLocale();
  const isPreparing = useStore(history, history.isBusy);
  const isSyncing = phase === "syncing";
  const hasStatus = active && phase !== "ready" && !isSyncing;
  return (
    <MainHeader
      {...header}
      status={
        hasStatus ? { label: t(PHASE_LABELS[phase]), busy: BUSY_PHASES.includes(phase) } : undefined
      }
      updating={active && !hasStatus && (reading || isPreparing || isSyncing)}
      resetUpdating={!active}
    />
  );
}
