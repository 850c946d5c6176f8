import type { ApiClient } from "../../../../core/api/contract";
import type { PrivateAttachmentReference } from "../../../../core/messages/attachments";
import { digest } from "../../../../platform/digest";
import { removeFile, writeMedia } from "../../../../platform/fileBytes";
import type { PrivateFile } from "../privateDownloads";

/** The server's copy of a film, which every device plays. */
export async function playableFilm(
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
