import type { ApiAnswer, UploadRequest } from "./http";

/** Exactly the viewed bytes; the buffer itself, without a copy, when the view covers all of it. */
export function mediaBodyBuffer(bytes: UploadRequest["body"]): ArrayBuffer {
  if ("uri" in bytes) throw new Error("Only a phone's own request reads files");
  const { buffer, byteOffset, byteLength } = bytes;
  const isWhole =
    buffer instanceof ArrayBuffer &&
    byteOffset === 0 &&
    byteLength === buffer.byteLength &&
    !("resizable" in buffer && buffer.resizable);
  if (isWhole) return buffer;
  const copy = new Uint8Array(byteLength);
  copy.set(bytes);
  return copy.buffer;
}

/** Sends media bytes where the app gives no transport of its own. It reports no progress. */
export function uploadWithFetch(url: string, request: UploadRequest): Promise<ApiAnswer> {
  const { method, headers, body, redirect, credentials, signal } = request;
  return globalThis.fetch(url, {
    method,
    headers,
    body: mediaBodyBuffer(body),
    redirect,
    credentials,
    signal,
  });
}
