import { useState } from "react";
import { bilingual } from "../../../core/i18n/localizedText";
import type { GroupMention } from "../../../core/messages/mentionRecords";
import { mentionQueryAt } from "../../../core/messages/mentionSpans";
import { useLocale } from "../../i18n/LocaleContext";
import { useChatPage } from "../../ui/page/productContext";
import type { ComposerEvents } from "../state/ChatSending";
import type { NativeDraftStore, TextDraft } from "../state/NativeDraftStore";
import type { FieldCaret } from "./useFieldCaret";

export interface MentionPickerInput {
  readonly conversationId: string;
  readonly drafts: NativeDraftStore;
  readonly draft: TextDraft;
  readonly caret: FieldCaret;
  readonly enabled: boolean;
  readonly events: ComposerEvents;
}

/** The mention that is being typed, unless its picker was closed, and what choosing does. */
export function useMentionPicker(input: MentionPickerInput) {
  const { conversationId, drafts, draft, caret, enabled, events } = input;
  const { snapshot } = useChatPage();
  const { language } = useLocale();
  const [dismissed, setDismissed] = useState<string>();

  const { start, end } = caret.watched;
  const query = start === end ? mentionQueryAt(draft.text, end, draft.mentionSpans) : undefined;
  const { generation } = snapshot;
  const queryKey = query && JSON.stringify([generation, conversationId, query.start, query.query]);
  // A closed picker stays away only as long as this very mention is being typed.
  if (dismissed !== undefined && queryKey !== dismissed) setDismissed(undefined);
  if (!enabled || !query || !queryKey || queryKey === dismissed) return undefined;

  const close = () => setDismissed(queryKey);
  return {
    queryKey,
    query: query.query,
    close,
    choose(target: GroupMention) {
      // A draft takes these two names of everyone and no other.
      const allLabel = language.startsWith("zh") ? "所有人" : "All members";
      try {
        const position = drafts.insertMention(draft.text, query, target, allLabel);
        if (position !== undefined) caret.moveTo(position, true);
      } catch {
        events.current?.setError(
          bilingual(
            "提及未添加，请检查草稿长度及最多10个对象的限制。",
            "Mention was not added. Check draft length and the limit of 10 targets.",
          ),
        );
      }
      close();
    },
  };
}
