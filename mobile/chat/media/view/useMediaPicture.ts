import { useContext, useEffect, useEffectEvent, useMemo, useState } from "react";
import type { AttachmentMessage, ImageMessage } from "../../../../core/messages/chatMessage";
import { appState } from "../../../../platform/appState";
import { mediaCache } from "../../../../platform/mediaCache";
import { useChatPage } from "../../../ui/page/productContext";
import { useStore } from "../../../ui/page/useStore";
import type { PreviewAccess } from "../PreviewFiles";
import { previewFile } from "../previewFile";
import { chatPreviewFiles } from "../privateFiles";
import { ChatMediaPreviews } from "./ChatMediaPreviews";
import { createGalleryForeground } from "./galleryForeground";
import { type MediaGrant, MediaPreviewGrants } from "./MediaPreviewGrants";

export const watchGalleryForeground = createGalleryForeground(appState);
const galleryForeground = { subscribe: watchGalleryForeground };

/** Larger ones are not worth their room in the cache. */
const MOST_CACHED_BYTES = 8 * 1024 * 1024;

export interface MediaPictureInput {
  readonly message: ImageMessage | AttachmentMessage;
  readonly visible: boolean;
  readonly allowed: boolean;
  readonly inMessageBubble: boolean;
  readonly tile: boolean;
}

export interface MediaPicture {
  /** Undefined while there is nothing to show. */
  readonly uri: string | undefined;
  /** Names the picture whatever its address. */
  readonly key: string;
  readonly failed: boolean;
  /** Absent while nothing may be fetched. */
  readonly retry: (() => void) | undefined;
  /** The view could not draw what it was given. */
  readonly onError: () => void;
}

/** What came of fetching one picture. The first attempt may use what is on the device, later ones ask the server. */
interface Attempt {
  readonly key: string;
  readonly attempt: number;
  readonly url?: string;
  readonly failed?: boolean;
}

/** Finds the picture of a message: on this device, among the addresses given lately, or on the server. */
export function useMediaPicture(input: MediaPictureInput): MediaPicture {
  const { message, visible, allowed, inMessageBubble, tile } = input;
  const { api, ready, active, snapshot } = useChatPage();
  const { scope, generation } = snapshot;
  const scopeKey = scope?.scopeKey;

  const kind = message.kind === "image" ? "image" : message.attachment.kind;
  const isVisual = kind !== "file" && kind !== "voice";
  const isGifOfGallery = kind === "gif" && !inMessageBubble;
  const isInFront = useStore(isGifOfGallery ? galleryForeground : undefined, () =>
    isGifOfGallery ? appState.isActive() : true,
  );
  const mayLoad = allowed && isInFront;
  const mayFetch = mayLoad && active && (inMessageBubble || visible);

  const shared = useContext(ChatMediaPreviews);
  // Without a chat around it, each time that it may read anew begins with nothing.
  const own = useMemo(
    () => new MediaPreviewGrants(),
    [api, scopeKey, generation, allowed, isInFront],
  );
  const grants = shared ?? own;
  const variant = tile ? "thumbnail" : "full";
  const isCached =
    mayLoad &&
    isVisual &&
    !(message.kind === "image" && !tile && message.image.full.byteLength > MOST_CACHED_BYTES);
  const preview =
    isCached && scopeKey !== undefined && grants.membership
      ? previewFile(message, scopeKey, grants.membership, variant)
      : undefined;
  const files = preview && scopeKey !== undefined ? chatPreviewFiles(scopeKey) : undefined;
  const key = preview
    ? JSON.stringify([generation, preview.key])
    : JSON.stringify([
        scopeKey,
        generation,
        grants.membership,
        message.conversationId,
        message.clientMsgId,
        mediaIdOf(message),
        message.kind === "image" ? variant : kind === "gif" ? "original" : "preview",
      ]);

  const [held, setHeld] = useState<Attempt>({ key, attempt: 0 });
  const current = held.key === key ? held : { key, attempt: 0 };
  // A row that shows another message now begins anew.
  if (current !== held) setHeld(current);
  const { attempt, url, failed = false } = current;

  const isFirst = attempt === 0;
  const cached = isFirst && preview ? files?.peek(preview.key) : undefined;
  const granted = isFirst ? grants.get(key)?.url : undefined;
  const isShown = mayLoad && !failed && !(isGifOfGallery && !visible);
  const uri = isShown ? (cached ?? url ?? granted) : undefined;

  const isMissing = (cached ?? url ?? granted) === undefined && !failed;
  const fetchPicture = useEffectEvent(async (signal: AbortSignal) => {
    if (isFirst && preview && files) {
      // Without a file the picture is shown from the server.
      const found = ready ? files.load(preview, api, signal) : files.find(preview);
      const stored = await found.catch(() => undefined);
      if (signal.aborted) return;
      if (stored !== undefined) {
        setHeld({ key, attempt, url: stored });
        return;
      }
    }
    // Once the connection is back, this runs again.
    if (!ready) return;
    try {
      const grant = await requestGrant(api, message, tile, signal);
      if (signal.aborted) return;
      grants.put(key, grant, message.clientMsgId);
      setHeld({ key, attempt, url: grant.url });
    } catch {
      // Whatever the reason, a person can only try again; the viewer says more.
      if (!signal.aborted) setHeld({ key, attempt, failed: true });
    }
  });
  useEffect(() => {
    if (!mayFetch || !isVisual || !isMissing) return;
    const abort = new AbortController();
    void fetchPicture(abort.signal);
    return () => abort.abort();
  }, [mayFetch, ready, isVisual, isMissing, key, attempt, api, grants, files]);
  // What failed while the connection broke is tried again with the next one.
  useEffect(() => {
    if (!ready && failed) setHeld({ key, attempt: 0 });
  }, [ready, failed, key]);

  const previewKey = preview?.key;
  useEffect(() => {
    if (mayFetch && previewKey !== undefined && cached !== undefined) {
      files?.touch(previewKey, cached);
    }
  }, [mayFetch, files, previewKey, cached]);

  const retry = () => setHeld({ key, attempt: attempt + 1 });
  return {
    uri,
    key,
    failed,
    retry: mayFetch && ready ? retry : undefined,
    onError() {
      if (uri === undefined) return;
      if (isFirst && preview && mediaCache.isFile(uri)) {
        // What can't be deleted is replaced by the next download.
        files?.forget(preview.key, uri).catch(() => undefined);
        retry();
      } else {
        grants.invalidate(key, uri);
        setHeld({ key, attempt, failed: true });
      }
    },
  };
}

const mediaIdOf = (message: ImageMessage | AttachmentMessage): string =>
  (message.kind === "image" ? message.image : message.attachment).mediaId;

function requestGrant(
  api: PreviewAccess,
  message: ImageMessage | AttachmentMessage,
  tile: boolean,
  signal: AbortSignal,
): Promise<MediaGrant> {
  const mediaId = mediaIdOf(message);
  if (message.kind === "image") {
    return api.getPrivateImageAccess(mediaId, tile ? "thumbnail" : "full", signal);
  }
  const variant = message.attachment.kind === "gif" ? "original" : "preview";
  return api.getPrivateAttachmentAccess(mediaId, variant, signal);
}
