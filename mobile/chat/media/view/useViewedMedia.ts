import { useEffect, useEffectEvent, useState } from "react";
import type { ApiClient } from "../../../../core/api/contract";
import type { PrivateAttachmentReference } from "../../../../core/messages/attachments";
import type { AttachmentMessage, ImageMessage } from "../../../../core/messages/chatMessage";
import { digest } from "../../../../platform/digest";
import { removeFile, writeMedia } from "../../../../platform/fileBytes";
import { playsType } from "../../../../platform/soundPlayer";
import { useChatPage } from "../../../ui/page/productContext";
import type { useAction } from "../../../ui/page/useAction";
import type { PrivateFile } from "../privateDownloads";
import { downloadPrivateToCache } from "../privateFiles";
import { voiceAccess } from "../voiceAccess";

export interface ViewedMedia {
  /** The fetched copy on this device; of a file that is only named, its address. */
  readonly uri: string | undefined;
  /** Why what was fetched can't be shown. Stays until another copy is there. */
  readonly loadError: string;
  readonly fail: (text: string) => void;
  readonly reload: () => void;
  readonly clear: () => void;
}

/** Fetches what the viewer shows, and deletes it when the viewer has gone. */
export function useViewedMedia(
  message: ImageMessage | AttachmentMessage,
  { runRead }: ReturnType<typeof useAction>,
  close: () => void,
): ViewedMedia {
  const { api, active, snapshot } = useChatPage();
  const [uri, setUri] = useState<string>();
  const [loadError, setLoadError] = useState("");
  const [round, setRound] = useState(0);
  const film =
    message.kind === "attachment" && message.attachment.kind === "video" && message.attachment;
  /** Of a film. That this device knows its type does not say that it can read what is inside. */
  const [needsCopy, setNeedsCopy] = useState(film && !playsType(film.contentType));
  const reload = () => {
    setUri(undefined);
    setRound((before) => before + 1);
  };

  const fetchMedia = async (signal: AbortSignal): Promise<string | PrivateFile | undefined> => {
    const scopeKey = snapshot.scope?.scopeKey ?? "";
    if (message.kind === "image") {
      const { mediaId, full } = message.image;
      const { url } = await api.getPrivateImageAccess(mediaId, "full", signal);
      return download(url, "image.webp", full.byteLength, signal, scopeKey);
    }
    const { attachment } = message;
    const { mediaId, kind, fileName } = attachment;
    if (needsCopy) {
      return unlessAborted(await playableFilm(api, attachment, signal), signal);
    }
    if (kind === "voice") {
      const { url, byteLength } = await voiceAccess(api, attachment, signal);
      return download(url, fileName, byteLength, signal, scopeKey);
    }
    const { url } = await api.getPrivateAttachmentAccess(mediaId, "original", signal);
    return kind === "file" ? url : download(url, fileName, attachment.byteLength, signal, scopeKey);
  };
  const load = useEffectEvent((keep: (file: PrivateFile) => void) => {
    void runRead(fetchMedia, (media) => {
      if (media === undefined) return;
      if (typeof media !== "string") keep(media);
      setUri(typeof media === "string" ? media : media.uri);
      setLoadError("");
    });
  });
  const leave = useEffectEvent(() => {
    setUri(undefined);
    close();
  });
  useEffect(() => {
    if (!active) {
      leave();
      return;
    }
    let file: PrivateFile | undefined;
    load((loaded) => {
      file = loaded;
    });
    return () => {
      if (file) discard(file);
    };
  }, [active, round]);

  return {
    uri,
    loadError,
    fail(text) {
      // What failed before is no longer shown.
      if (uri === undefined) return;
      if (!film || needsCopy) {
        setLoadError(text);
        return;
      }
      setNeedsCopy(true);
      reload();
    },
    reload,
    clear: () => setUri(undefined),
  };
}

async function download(
  ...request: Parameters<typeof downloadPrivateToCache>
): Promise<PrivateFile | undefined> {
  const [, , , signal] = request;
  return unlessAborted(await downloadPrivateToCache(...request), signal);
}

function unlessAborted(file: PrivateFile, signal: AbortSignal): PrivateFile | undefined {
  if (!signal.aborted) return file;
  discard(file);
  return undefined;
}

function discard({ cleanup }: PrivateFile): void {
  cleanup().catch(() =>
    console.warn("[Pelio Chat] MOBILE-MEDIA-CACHE: temporary media cleanup was not confirmed."),
  );
}

/** The server's copy of a film, which every device plays. */
async function playableFilm(
  api: ApiClient,
  attachment: PrivateAttachmentReference,
  signal: AbortSignal,
): Promise<PrivateFile> {
  const chunks: Uint8Array[] = [];
  const receive = (chunk: Uint8Array) => chunks.push(chunk);
  const film = new Uint8Array(await api.readPrivateVideoPlayback(attachment, receive, signal));
  let end = 0;
  for (const chunk of chunks) {
    film.set(chunk, end);
    end += chunk.byteLength;
  }
  const uri = await writeMedia(`velmar-film-${digest.randomUuid()}.mp4`, film, "video/mp4");
  return { uri, cleanup: () => removeFile(uri) };
}
