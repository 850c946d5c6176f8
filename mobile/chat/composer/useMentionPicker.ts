import { useState } from "react";
import { bilingual } from "../../../core/i18n/localizedText";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type { GroupMention } from "../../../core/messages/mentionRecords";
import { mentionQueryAt } from "../../../core/messages/mentionSpans";
import type { GroupMemberPage } from "../../../core/social/groupMembers";
import { textField } from "../../../platform/textField";
import { useLocale } from "../../i18n/LocaleContext";
import { useChatPage } from "../../ui/page/productContext";
import { useKeptReading } from "../../ui/page/useKeptReading";
import type { ComposerEvents } from "../state/ChatSending";
import type { NativeDraftStore, TextDraft } from "../state/NativeDraftStore";
import type { FieldCaret } from "./useFieldCaret";

export interface MentionPickerInput {
  readonly conversation: Pick<ConversationSummary, "id" | "recipient">;
  readonly drafts: NativeDraftStore;
  readonly draft: TextDraft;
  readonly caret: FieldCaret;
  readonly enabled: boolean;
  readonly events: ComposerEvents;
}

/** The mention that is being typed, unless its picker was closed, and what choosing does. */
export function useMentionPicker(input: MentionPickerInput) {
  const { conversation, drafts, draft, caret, enabled, events } = input;
  const { session, snapshot, ready } = useChatPage();
  const { language } = useLocale();
  const [dismissed, setDismissed] = useState<string>();

  const { start, end } = caret.watched;
  const query = start === end ? mentionQueryAt(draft.text, end, draft.mentionSpans) : undefined;
  const { generation, groupsRevision, recoveryRevision } = snapshot;
  const queryKey = query && JSON.stringify([generation, conversation.id, query.start, query.query]);
  // A closed picker stays away only as long as this very mention is being typed.
  if (dismissed !== undefined && queryKey !== dismissed) setDismissed(undefined);
  // With keys a name and Enter are typed sooner than a server could be asked about them.
  const isNeeded = enabled && ready && (textField.hasKeys() || query !== undefined);
  const { value: page } = useKeptReading<GroupMemberPage>({
    key: JSON.stringify([generation, conversation.id]),
    revision: isNeeded ? `${groupsRevision}:${recoveryRevision}` : undefined,
    read: () => session.listGroupMembers({ groupId: conversation.recipient.id, limit: 100 }),
  });
  if (!enabled || !query || !queryKey || queryKey === dismissed) return undefined;

  const close = () => setDismissed(queryKey);
  return {
    queryKey,
    query: query.query,
    /** Unless there are too many for one page. */
    members: page?.nextCursor === undefined ? page?.items : undefined,
    close,
    /** Ends the word with a blank: people may write on, or press Enter again. */
    endWord() {
      const { text } = draft;
      drafts.setText(`${text.slice(0, query.end)} ${text.slice(query.end)}`);
      caret.moveTo(query.end + 1);
    },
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
