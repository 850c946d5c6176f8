import { useEffect, useLayoutEffect, useState } from "react";
import { uploadState } from "../../../../platform/appState";
import { digest } from "../../../../platform/digest";
import { mediaSendTiming } from "../../../shell/device/deviceGates";
import { useChatPage } from "../../../ui/page/productContext";
import { useStore } from "../../../ui/page/useStore";
import {
  captureNativeMedia,
  chooseNativeImages,
  chooseNativeMedia,
  disposeSelection,
  selectionContent,
} from "../../media/nativeMedia";
import { selectBundledSticker } from "../../media/stickers";
import type { NativeMediaDraftStore } from "../../state/NativeMediaDraftStore";
import type { MediaChat } from "./DraftWork";
import { type MediaChatState, MediaUploads } from "./MediaUploads";

const device = {
  appState: uploadState,
  captureNativeMedia,
  chooseNativeImages,
  chooseNativeMedia,
  disposeSelection,
  selectionContent,
  nativeStickerSelection: selectBundledSticker,
  randomUuid: digest.randomUuid,
  mediaSendTiming,
};

export interface MediaUploadsOptions extends Omit<MediaChatState, "page"> {
  readonly conversation: MediaChat;
  readonly store: NativeMediaDraftStore;
  /** And there is a connection. */
  readonly canSend: boolean;
  /** The person may no longer see the media of this group. */
  readonly revoked: boolean;
}

interface KnownUploads {
  readonly uploads: MediaUploads;
  /** Of the page that showed the chat last while there was a connection: without one no group's rights are known. */
  latest: MediaChatState;
}

/** Of each chat: uploads outlive its page, as the rest of its memory does. */
const known = new WeakMap<NativeMediaDraftStore, KnownUploads>();

/** The uploads of an open chat. They go on whatever panel is open, and when the person leaves the chat. */
export function useMediaUploads(options: MediaUploadsOptions): MediaUploads {
  const { conversation, store, canSend, revoked } = options;
  const page = useChatPage();
  const { active, ready } = page;
  const latest: MediaChatState = { ...options, page };
  const [entry] = useState(() => {
    const held = known.get(store);
    if (held) return held;
    const made: KnownUploads = {
      uploads: new MediaUploads({
        conversation,
        store,
        device,
        current: () => made.latest,
      }),
      latest,
    };
    known.set(store, made);
    return made;
  });
  const { uploads } = entry;
  const draft = useStore(store, store.getTimelineSnapshot);

  useLayoutEffect(() => {
    if (active && ready) entry.latest = latest;
  });
  useEffect(() => {
    return active ? uploads.leavePicker : undefined;
  }, [uploads, active]);
  // Either may let the next draft go out.
  useEffect(() => {
    uploads.resume();
  }, [uploads, draft?.clientUploadId, canSend]);
  useEffect(() => {
    if (revoked) uploads.revoke();
  }, [uploads, revoked]);
  return uploads;
}
