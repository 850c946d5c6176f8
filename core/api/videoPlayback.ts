/*
 * Downloads a private video and hands its bytes to a callback as they arrive, resolving with the
 * byte count once the body has ended at exactly the promised length. Session and instance are
 * checked first; then a tracked request wraps a deadline, which wraps the fetch and the reading of
 * the body. The fetch and the reader share one inner abort signal, so both stop together. Chunks
 * are passed on before the end is known, so a receiver must discard what it holds when the promise
 * rejects.
 */
import { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { withDeadline } from "../kernel/deadline";
import { uuid } from "../kernel/fields";
import { MAX_PRIVATE_ATTACHMENT_BYTES } from "../messages/mediaLimits";
import type { ApiCore, SignInSession } from "./ApiCore";
import type { MediaLocation } from "./contract";
import type { ApiResponse, ByteStreamReader } from "./http";
import {
  INSTANCE_HEADER,
  invalidResponse,
  isRedirect,
  readResponse,
  requestContext,
} from "./readResponse";
import { trackedRequest } from "./trackedRequest";
import { requestHeaders } from "./transport";

/**
 * Has to cover the whole transfer, since the deadline wraps the reading of the body too: 660,000
 * ms is 11 minutes.
 */
const TIMEOUT_MS = 660_000;

export async function readPrivateVideoPlayback(
  core: ApiCore,
  reference: MediaLocation,
  receive: (chunk: Uint8Array) => void,
  signal: AbortSignal | undefined,
): Promise<number> {
  const session = core.requireSession();
  assertSameInstance(session, reference, "此视频不属于当前实例。");
  const path = `/v1/attachments/${uuid.parse(reference.mediaId)}/video-playback`;
  return trackedRequest(core, signal, "会话已切换，已丢弃操作结果。", async (handle) => {
    try {
      return await withDeadline(
        (deadline) => streamVideo(core, session, path, reference, receive, handle, deadline),
        { signal: handle, timeoutMs: TIMEOUT_MS },
      );
    } catch (failure) {
      // A CoreError keeps its own code and text; anything else that gets here becomes
      // NETWORK_ERROR, whatever its cause.
      if (failure instanceof CoreError) throw failure;
      throw new CoreError("NETWORK_ERROR", "文件下载失败，请重新获取。");
    }
  });
}

/** A reference of another server instance names nothing here. */
export function assertSameInstance(
  session: SignInSession,
  reference: MediaLocation,
  text: string,
): void {
  const instanceId = uuid.parse(reference.instanceId);
  const own = session.authority.instanceId;
  // A session that knows no instance of its own passes here; streamVideo still compares the
  // answer's instance header with the reference.
  if (own !== undefined && own !== instanceId) throw new CoreError("STALE_SESSION", text);
}

async function streamVideo(
  core: ApiCore,
  session: SignInSession,
  path: string,
  reference: MediaLocation,
  receive: (chunk: Uint8Array) => void,
  signal: AbortSignal,
  deadline: AbortSignal,
): Promise<number> {
  const token = session.accessToken;
  const context = requestContext(core, {
    method: "POST",
    path,
    token,
    expectedInstance: reference.instanceId,
  });
  const inner = new AbortController();
  const abort = () => inner.abort();
  deadline.addEventListener("abort", abort);
  try {
    const answer = await core.fetch(core.serverOrigin + path, {
      method: "POST",
      headers: requestHeaders(core, token, "video/mp4"),
      redirect: "error",
      credentials: "omit",
      signal: inner.signal,
    });
    // Comes before the status is looked at, so that a refusal sent by another instance is not
    // taken for this server's word.
    if (isRedirect(answer) || answer.headers.get(INSTANCE_HEADER) !== reference.instanceId) {
      throw invalidResponse();
    }
    if (answer.status !== 200) {
      // `z.never()` accepts no value, so no body can pass for a byte count on this branch.
      return await readResponse(core, answer, {
        schema: z.never(),
        token,
        signal,
        deadline,
        authorization: "on",
        context,
      });
    }
    // The `await` is needed: with the bare promise returned, `finally` would run at once and abort
    // the stream before it was read.
    return await readVideoPlaybackBody(answer, reference, receive, inner.signal);
  } finally {
    deadline.removeEventListener("abort", abort);
    // The stream never outlives the call.
    abort();
  }
}

/** Hands the body over chunk by chunk, and never more than the answer has promised. */
export async function readVideoPlaybackBody(
  answer: ApiResponse,
  reference: MediaLocation,
  receive: (chunk: Uint8Array) => void,
  signal: AbortSignal,
): Promise<number> {
  const expected = promisedLength(answer, reference);
  // The reader is taken only once the headers have passed, so a refused answer's body is left
  // unlocked.
  const reader = expected === undefined ? undefined : answer.body?.getReader();
  if (expected === undefined || !reader) throw invalidResponse();
  const cancel = () => {
    // A stream that can't be cancelled any more has ended.
    reader.cancel().catch(() => undefined);
  };
  signal.addEventListener("abort", cancel);
  try {
    let received = 0;
    while (!signal.aborted) {
      const { done, value } = await readChunk(reader, signal, received > 0);
      // With 10 bytes promised, chunks of 6 and 4 return 10 only at the `done` that follows. A
      // `done` after 6 fails as too short, and 6 followed by 5 fails before the 5 is handed over.
      if (done && received === expected) return expected;
      if (done || !value || received + value.byteLength > expected) {
        throw new CoreError("INVALID_RESPONSE", "文件下载未完成，请重新获取。");
      }
      // Counted before the hand-over, because a receiver that transfers the buffer would leave
      // `byteLength` at 0.
      received += value.byteLength;
      receive(value);
    }
    throw cancelled();
  } finally {
    signal.removeEventListener("abort", cancel);
    reader.releaseLock();
  }
}

async function readChunk(reader: ByteStreamReader, signal: AbortSignal, hasBegun: boolean) {
  try {
    const chunk = await reader.read();
    // Cancelling a stream makes a waiting read report `done`. Without this check an abort would
    // look like a file cut short instead of a cancellation.
    if (!signal.aborted) return chunk;
  } catch {
    // The stream's own failure says less than these two texts.
    if (!signal.aborted) {
      throw new CoreError(
        "NETWORK_ERROR",
        hasBegun ? "文件下载未完成，请重新获取。" : "文件下载失败，请重新获取。",
      );
    }
  }
  throw cancelled();
}

function cancelled(): CoreError {
  return new CoreError("REQUEST_CANCELLED", "已取消下载。");
}

/** The length of the asked video, or undefined when the answer is anything else. */
function promisedLength(answer: ApiResponse, reference: MediaLocation): number | undefined {
  const { headers } = answer;
  const lengthText = headers.get("Content-Length") ?? "";
  // Only plain digits count. "1e3", which `Number` would read as 1000, and a missing header both
  // give 0 and fail the lower bound below.
  const length = /^[0-9]+$/.test(lengthText) ? Number(lengthText) : 0;
  const mediaType = headers.get("Content-Type")?.split(";", 1)[0]?.trim().toLowerCase();
  const isAskedVideo =
    answer.status === 200 &&
    !isRedirect(answer) &&
    headers.get(INSTANCE_HEADER) === reference.instanceId &&
    headers.get("X-Velmar-Media-Id") === reference.mediaId &&
    mediaType === "video/mp4" &&
    length >= 1 &&
    length <= MAX_PRIVATE_ATTACHMENT_BYTES;
  return isAskedVideo ? length : undefined;
}
