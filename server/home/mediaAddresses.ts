import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import { type MediaFamily, readableMedia } from "./mediaItems";
import type { AccountRequest, HomeRequest } from "./route";

const LIFE_MS = 30_000;

/** An address that lets this account read one file for half a minute, whoever holds it. */
export function mediaAddress(
  { hub, account, session, origin }: AccountRequest,
  family: MediaFamily,
  mediaId: string,
  variant: string,
): { url: string; expiresAtMs: number } {
  readableMedia(hub, account.userID, family, mediaId);
  const expiresAtMs = Math.min(hub.now() + LIFE_MS, session.expiresAt);
  const query = new URLSearchParams({
    for: account.userID,
    until: String(expiresAtMs),
    signature: hub.signer.sign("read", mediaId, variant, account.userID, expiresAtMs),
  });
  return { url: `${origin}/v1/media-files/${mediaId}/${variant}?${query}`, expiresAtMs };
}

export async function readAtAddress(request: HomeRequest): Promise<Response> {
  const { hub, params, query, headers } = request;
  const { id = "", variant = "" } = params;
  const reader = query.get("for") ?? "";
  const until = Number(query.get("until"));
  const signature = query.get("signature") ?? "";
  const isSigned = hub.signer.verify(signature, "read", id, variant, reader, until);
  if (!isSigned || until <= hub.now()) throw new HomeError(403, "MEDIA_FORBIDDEN");
  // Who has left the chat since can't read on.
  const media = readableMedia(hub, reader, familyOf(hub, id), id);
  const file = await hub.blobs.open(`${id}.${variant}`);
  if (!file) throw new HomeError(404, "MEDIA_NOT_FOUND");
  const type = variant === "original" ? String(media.input.contentType) : "image/webp";
  return fileAnswer(file, type, headers.get("range"));
}

function familyOf(hub: Hub, mediaId: string): MediaFamily {
  return hub.tables.media.get(mediaId)?.family ?? "image";
}

/** The whole file, or the part that a player asks for. */
export function fileAnswer(file: Blob, type: string, range: string | null = null): Response {
  const headers = {
    "Content-Type": type,
    "Accept-Ranges": "bytes",
    // A file from another person must never run as a page of this server.
    "Content-Security-Policy": "sandbox; default-src 'none'",
    "X-Content-Type-Options": "nosniff",
  };
  const part = readRange(range, file.size);
  if (!part) {
    return new Response(file, { headers: { ...headers, "Content-Length": String(file.size) } });
  }
  const { start, end } = part;
  if (start >= end) {
    return new Response(null, {
      status: 416,
      headers: { ...headers, "Content-Range": `bytes */${file.size}` },
    });
  }
  return new Response(file.slice(start, end), {
    status: 206,
    headers: {
      ...headers,
      "Content-Length": String(end - start),
      "Content-Range": `bytes ${start}-${end - 1}/${file.size}`,
    },
  });
}

/** One range; several at once, or anything else, mean the whole file. */
function readRange(range: string | null, size: number): { start: number; end: number } | undefined {
  const [, first = "", last = ""] = /^bytes=(\d*)-(\d*)$/.exec(range ?? "") ?? [];
  if (first) {
    const end = last ? Math.min(size, Number(last) + 1) : size;
    return { start: Number(first), end };
  }
  return last ? { start: Math.max(0, size - Number(last)), end: size } : undefined;
}
