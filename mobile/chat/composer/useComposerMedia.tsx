import { type RefObject, useCallback } from "react";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { canReadGroupMedia } from "../../../core/social/groupPermissions";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { digest } from "../../../platform/digest";
import { useChatPage } from "../../ui/page/productContext";
import { useStore } from "../../ui/page/useStore";
import { useDelayedBusy } from "../../ui/useDelayedBusy";
import type { MediaSelection } from "../media/MediaSelection";
import type { ComposerEvents } from "../state/ChatSending";
import type { NativeMediaDraftStore } from "../state/NativeMediaDraftStore";
import type { ComposerPanel } from "./ComposerPanelFrame";
import { ComposerPanels } from "./ComposerPanels";
import type { MediaChat } from "./media/DraftWork";
import { isGoingWell } from "./media/MediaUploads";
import { useMediaUploads } from "./media/useMediaUploads";
import type { MediaMode, useComposerPanels } from "./useComposerPanels";

interface ComposerMediaInput {
  readonly conversation: MediaChat;
  readonly media: NativeMediaDraftStore;
  readonly group: GroupDetails | undefined;
  /** Media may be sent here, as soon as there is a connection. */
  readonly maySend: boolean;
  readonly canSend: boolean;
  readonly panels: Readonly<RefObject<ReturnType<typeof useComposerPanels>>>;
  readonly mode: MediaMode | undefined;
  readonly events: ComposerEvents;
}

/** What the composer sends besides text, and the panels that it is chosen in. */
export function useComposerMedia(input: ComposerMediaInput) {
  const { conversation, media, group, maySend, canSend, panels, events } = input;
  const { active } = useChatPage();
  const { bottom } = useSafeAreaInsets();
  const draft = useStore(media, media.getTimelineSnapshot);
  const revoked = group !== undefined && !canReadGroupMedia(group);
  const follow = (rowId: string) => events.current?.followSentRow(rowId);

  const uploads = useMediaUploads({
    conversation,
    store: media,
    maySend,
    canSend,
    revoked,
    onQueued: () => {
      const queued = media.getSnapshot();
      if (queued) follow(`upload:${queued.clientUploadId}`);
    },
    onSent: (kind, clientMsgId) => {
      // The rows of these were followed as uploads.
      if (kind !== "gif" && kind !== "voice") follow(clientMsgId);
    },
    close: () => panels.current.closeMedia(),
  });

  const run = useStore(uploads.runs);
  // What goes well by itself takes no room, nor does a connection that breaks for a moment.
  const isWaiting = useDelayedBusy(active && !canSend, 1000, 0);
  const isQuiet = draft !== undefined && isGoingWell(draft, run, !isWaiting);
  // A photo has no row of its own before it is sent.
  const isSending = useDelayedBusy(isQuiet);
  const openPanel: ComposerPanel | undefined = !draft ? input.mode : isQuiet ? undefined : "draft";
  // Not one that is only being looked at, nor one that goes on by itself when the line is back.
  const hasTrouble = draft?.waits && !isQuiet && (draft.direct || (draft.failure ?? run.failure));
  const heldUpId = hasTrouble ? draft.clientUploadId : undefined;
  const preparesMedia = !draft && active && canSend && !revoked;
  const renderPanel = useCallback(
    (panel: ComposerPanel) => (
      <ComposerPanels
        panel={panel}
        preparesMedia={preparesMedia}
        conversation={conversation}
        store={media}
        uploads={uploads}
        canSend={canSend}
        mode={panel === "emoji" ? "gif" : panel}
        bottomInset={bottom}
        onChooseEmoji={(chosen) => panels.current.insert(chosen)}
        onOpenGif={() => panels.current.openGif()}
      />
    ),
    [preparesMedia, conversation, media, uploads, canSend, bottom, panels],
  );

  const sendRecording = (selection: MediaSelection) => {
    const clientUploadId = digest.randomUuid();
    follow(`upload:${clientUploadId}`);
    media.enqueue([
      {
        selection,
        clientUploadId,
        phase: "selected",
        direct: true,
        createdAtMs: Date.now(),
        queuedAtMs: performance.now(),
      },
    ]);
    // The page may be gone by now.
    uploads.resume();
  };
  return { openPanel, heldUpId, renderPanel, sendRecording, isSending };
}
