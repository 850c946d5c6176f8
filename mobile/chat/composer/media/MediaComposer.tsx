import { useEffect, useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import { renderLocalizedText } from "../../../../core/i18n/localizedText";
import { supportsGroupMedia } from "../../../../core/kernel/instance";
import { appState } from "../../../../platform/appState";
import { useLocale } from "../../../i18n/LocaleContext";
import { Feedback } from "../../../ui/feedback/feedback";
import { useChatPage } from "../../../ui/page/productContext";
import { errorText } from "../../../ui/page/texts";
import { useStore } from "../../../ui/page/useStore";
import { useTheme } from "../../../ui/theme/ThemeContext";
import type { NativeMediaDraftStore } from "../../state/NativeMediaDraftStore";
import { AttachmentGrid } from "./AttachmentGrid";
import { DraftView } from "./DraftView";
import type { MediaChat } from "./DraftWork";
import { isGoingWell, type MediaUploads } from "./MediaUploads";
import { StickerPanel } from "./StickerPanel";

export interface MediaComposerProps {
  readonly conversation: MediaChat;
  readonly store: NativeMediaDraftStore;
  readonly uploads: MediaUploads;
  readonly canSend: boolean;
  /** What is offered while nothing is on its way; "draft" offers nothing. */
  readonly mode: "gif" | "attachments" | "draft";
  /** While the panel is being prepared out of sight: how many stickers to lay out, without their pictures. */
  readonly prepareStickers?: number | undefined;
  readonly bottomInset?: number;
}

/** The panel for media: what can be sent, or what is being sent and needs a look or a word. */
export function MediaComposer(props: MediaComposerProps) {
  const { conversation, store, uploads, canSend, mode, prepareStickers, bottomInset = 0 } = props;
  const { instance } = useChatPage();
  const { choose, language, textAlign } = useLocale();
  const theme = useTheme();
  const active = useStore(store, store.getTimelineSnapshot);
  const { runs } = uploads;
  const run = useStore(runs);
  // The uploads outlive the panel, and the next one would say the same again. What holds up a file stays true.
  useEffect(() => {
    return () => {
      if (!store.getSnapshot()) runs.forget();
    };
  }, [runs, store]);
  const inFront = useStore(appState, appState.isActive);
  // While all goes well the panel is on its way out, as it was; so is that of a file that has gone out.
  const held = active && !isGoingWell(active, run, canSend) ? active : undefined;
  const [last, setLast] = useState(held);
  if (held && held !== last) setLast(held);
  const draft = mode === "draft" ? last : held;

  const failure = run.failure ?? draft?.failure;
  const error = failure ? errorText(failure.cause, language) : draft?.error;
  const isMissing = conversation.recipient.kind === "group" && !supportsGroupMedia(instance);
  return (
    <View
      style={[
        // The ground of a picker is drawn by its frame.
        draft ? { backgroundColor: theme.dark ? "#110e0d" : "#fbf8f5" } : styles.panel,
        { paddingBottom: Math.max(bottomInset, 10) },
      ]}
    >
      <Feedback
        // The reason stays for as long as the file that it is about.
        {...(draft ? { readError: error } : { error })}
        notice={run.notice && renderLocalizedText(run.notice, language)}
      />
      {isMissing ? (
        <Text style={[styles.missing, { color: theme.secondary, textAlign }]}>
          {choose(
            "此服务器尚未开放群组附件。",
            "Group attachments are not available on this server.",
          )}
        </Text>
      ) : draft ? (
        <DraftView
          draft={draft}
          store={store}
          uploads={uploads}
          canSend={canSend}
          animated={inFront}
        />
      ) : mode === "gif" ? (
        <StickerPanel
          uploads={uploads}
          // Out of sight nothing may take the focus.
          disabled={run.busy || !canSend || prepareStickers !== undefined}
          prepared={prepareStickers}
          animated={inFront}
        />
      ) : (
        <AttachmentGrid disabled={run.busy || !canSend} onChoose={uploads.choose} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  panel: { flex: 1 },
  missing: { padding: 20, fontSize: 14, lineHeight: 20 },
});
