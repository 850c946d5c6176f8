import { beforeEach, expect, it, vi } from "vitest";
import type { UploadRequest } from "../../../core/api/http";
import { createUploadTransport } from "./uploadNativeMedia";

const URL_ = "https://chat.example/v1/media/1/content";

/** As much of a platform's request as the transport uses; the test plays its events. */
class FakeRequest {
  upload: { onprogress: ((event: unknown) => void) | null } = { onprogress: null };
  onload: (() => void) | null = null;
  onerror: (() => void) | null = null;
  onabort: (() => void) | null = null;
  ontimeout: (() => void) | null = null;
  withCredentials = true;
  status = 200;
  responseText = "{}";
  responseURL = URL_;
  sent: unknown;
  headers: Record<string, string> = {};
  open = vi.fn();
  abort = vi.fn();
  setRequestHeader = (name: string, value: string) => {
    this.headers[name] = value;
  };
  getResponseHeader = () => null;
  send = (body: unknown) => {
    this.sent = body;
  };
}

let request: FakeRequest;
let abort: AbortController;
const progress = vi.fn();

beforeEach(() => {
  request = new FakeRequest();
  abort = new AbortController();
  progress.mockClear();
});

function upload(body: UploadRequest["body"] = new Uint8Array([1, 2, 3, 4])) {
  const transport = createUploadTransport(() => request as unknown as XMLHttpRequest);
  return transport(URL_, {
    method: "POST",
    headers: { Authorization: "Bearer x" },
    body,
    redirect: "error",
    credentials: "omit",
    signal: abort.signal,
    onProgress: progress,
  });
}

it("sends exactly the bytes it was given, without stored credentials, and gives any answer", async () => {
  const result = upload(new Uint8Array([0, 1, 2, 0]).subarray(1, 3));
  expect([...new Uint8Array(request.sent as ArrayBuffer)]).toEqual([1, 2]);
  expect(request).toMatchObject({ withCredentials: false, headers: { Authorization: "Bearer x" } });
  request.status = 413;
  request.responseText = "no record";
  request.onload?.();
  const answer = await result;
  expect(answer.status).toBe(413);
  await expect(answer.json()).rejects.toThrow();
});

it("lets the request read a file itself", async () => {
  void upload({ uri: "file:///film.mp4", byteLength: 4 });
  expect(request.sent).toEqual({ uri: "file:///film.mp4" });
});

it("reports plausible progress only, and none after the end", async () => {
  const result = upload();
  const report = (loaded: number, total: number) =>
    request.upload.onprogress?.({ loaded, total, lengthComputable: total > 0 });
  report(1, 0);
  report(2, 4);
  report(5, 4);
  const late = request.upload.onprogress;
  request.onload?.();
  await result;
  late?.({ loaded: 4, total: 4, lengthComputable: true });
  expect(progress.mock.calls).toEqual([
    [1, 4],
    [2, 4],
  ]);
});

it.each([
  ["NETWORK_ERROR", () => request.onerror?.()],
  ["REQUEST_TIMEOUT", () => request.ontimeout?.()],
  ["REQUEST_CANCELLED", () => abort.abort()],
  [
    "REDIRECT_REJECTED",
    () => {
      request.responseURL = "https://elsewhere.example/";
      request.onload?.();
    },
  ],
])("fails with %s", async (code, happen) => {
  const result = upload();
  happen();
  await expect(result).rejects.toMatchObject({ code });
});

it("sends nothing once it was cancelled", async () => {
  abort.abort();
  await expect(upload()).rejects.toMatchObject({ code: "REQUEST_CANCELLED" });
  expect(request.open).not.toHaveBeenCalled();
});
