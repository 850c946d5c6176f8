/*
 * Picks one line of text by rank: the syncing notice, then the label of the connection phase while
 * the page isn't ready, then a group's member count or, without group details, the presence label.
 */
import type { UserPresence } from "../../core/api/presenceRecords";
import { presenceLabel } from "../../core/messages/presence/presenceLabel";
import type { GroupDetails } from "../../core/social/groupRecords";
import { useLocale } from "../i18n/LocaleContext";
import type { ChatPageValue } from "../ui/page/contracts";
import { PHASE_LABELS } from "../ui/page/texts";
import { useDelayedBusy } from "../ui/useDelayedBusy";

/** The line under the chat's name: what the connection does, else who is there. */
export function useChatSubtitle(
  { active, ready, snapshot }: ChatPageValue,
  historyLoading: boolean,
  group: GroupDetails | undefined,
  presence: UserPresence | undefined,
): string {
  const { choose, t, language } = useLocale();
  const { phase, backgroundReadError } = snapshot;
  // A background read error counts as catching up too, but only once the page is ready; before
  // that only the syncing phase can ask for the notice.
  const isCatchingUp = ready && (historyLoading || backgroundReadError !== undefined);
  const isSyncing = useDelayedBusy(
    active && (phase === "syncing" || isCatchingUp),
    1000,
    400,
    !active,
  );
  if (isSyncing) return choose("同步中", "Syncing");
  if (!ready) return t(PHASE_LABELS[phase]);
  return group
    ? choose("{value0} 名成员", "{value0} members", { value0: group.memberCount })
    : presenceLabel(presence, language);
}
