import { useEffect, useState } from "react";
import { appState } from "../../../../platform/appState";
import { digest } from "../../../../platform/digest";
import { mediaSendTiming } from "../../../shell/device/deviceGates";
import { useChatPage } from "../../../ui/page/productContext";
import { useLatest } from "../../../ui/page/useLatest";
import { useStore } from "../../../ui/page/useStore";
import {
  captureNativeMedia,
  chooseNativeImages,
  chooseNativeMedia,
  disposeSelection,
  selectionBytes,
} from "../../media/nativeMedia";
import { selectBundledSticker } from "../../media/stickers";
import type { NativeMediaDraftStore } from "../../state/NativeMediaDraftStore";
import type { MediaChat } from "./DraftWork";
import { type MediaChatState, MediaUploads } from "./MediaUploads";

const device = {
  captureNativeMedia,
  chooseNativeImages,
  chooseNativeMedia,
  disposeSelection,
  selectionBytes,
  nativeStickerSelection: selectBundledSticker,
  randomUuid: digest.randomUuid,
  mediaSendTiming,
};

export interface MediaUploadsOptions extends Omit<MediaChatState, "page" | "active"> {
  readonly conversation: MediaChat;
  readonly store: NativeMediaDraftStore;
  /** The person may no longer see the media of this group. */
  readonly revoked: boolean;
}

/** The uploads of an open chat. They go on whatever panel is open, and end when the person leaves. */
export function useMediaUploads(options: MediaUploadsOptions): MediaUploads {
  const { conversation, store, canSend, revoked } = options;
  const page = useChatPage();
  const { active } = page;
  const latest = useLatest({ ...options, page, active });
  const [uploads] = useState(
    () => new MediaUploads({ conversation, store, device, current: () => latest.current }),
  );
  const draft = useStore(store, store.getTimelineSnapshot);
  const { busy } = useStore(uploads.runs);

  // Any of them may let the next draft go out.
  useEffect(() => {
    uploads.sendNext();
  }, [uploads, draft?.clientUploadId, canSend, busy]);

  useEffect(() => {
    const { leave } = uploads;
    return leave;
  }, [uploads]);
  useEffect(() => {
    if (!active) uploads.leave();
  }, [uploads, active]);
  useEffect(() => {
    if (!canSend) uploads.leaveUnlessPicking();
  }, [uploads, canSend]);
  useEffect(() => {
    return appState.subscribe((inFront) => {
      if (!inFront) uploads.leaveUnlessPicking();
    });
  }, [uploads]);
  useEffect(() => {
    if (revoked) uploads.revoke();
  }, [uploads, revoked]);
  return uploads;
}
