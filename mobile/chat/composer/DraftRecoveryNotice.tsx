import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { useStore } from "../../ui/page/useStore";
import type { NativeDraftStore } from "../state/NativeDraftStore";
import { NoticeCard } from "./NoticeCard";

export interface DraftRecoveryNoticeProps {
  readonly drafts: NativeDraftStore;
  readonly onRestore: () => void;
}

/** Tells of texts that could not be sent, and gives them back one by one. */
export function DraftRecoveryNotice({ drafts, onRestore }: DraftRecoveryNoticeProps) {
  const { choose } = useLocale();
  const { text, reply, recoveries } = useStore(drafts);
  if (recoveries.length === 0) return null;
  return (
    <NoticeCard
      text={choose(
        "有 {value0} 条未发出的草稿；当前文字发送或清空后可恢复。",
        "{value0} unsent drafts. Send or clear your current text to restore one.",
        { value0: recoveries.length },
      )}
    >
      <Action
        title="恢复未发送草稿"
        secondary
        disabled={text !== "" || reply !== undefined}
        onPress={onRestore}
      />
    </NoticeCard>
  );
}
