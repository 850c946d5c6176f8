import { writeFile } from "node:fs/promises";
import { FairQueue } from "./FairQueue";
import { HomeError } from "./failures";
import type { Hub } from "./Hub";
import { answerHome } from "./home/router";
import { sessionOfAccessToken, sessionOfImToken } from "./home/sessions";
import { answerRest } from "./im/rest";
import { networkOf } from "./network";
import type { SessionRow } from "./store/records";
import { forgetUntaken, noteUntaken, type Untaken } from "./untaken";

const ALLOWED_HEADERS =
  "authorization, content-type, x-velmar-platform, token, operationid, cache-control";
const EXPOSED_HEADERS = [
  "Date",
  "X-Velmar-Instance-Id",
  "X-Velmar-Nickname-Login",
  "X-Velmar-Max-Chat-Folders",
  "X-Velmar-Allow-Permanent-Member-Mute",
  "X-Velmar-Media-Id",
  "Content-Length",
].join(", ");

/** The paths that belong to the server; all others are the web app's. */
export function isServerPath(path: string): boolean {
  return path.startsWith("/v1/") || path.startsWith("/im/");
}

/** Whoever is not signed in sends nothing larger. */
const SMALL_TEXT = 64 * 1024;
/** Memory holds each of them whole. */
const largeTexts = new FairQueue({ each: 2 });

/** Whose share of the server a request takes; "" for strangers. Rights are looked at elsewhere. */
export function accountOf(hub: Hub, headers: Headers): string {
  return sessionOf(hub, headers)?.userID ?? "";
}

function sessionOf(hub: Hub, headers: Headers): SessionRow | undefined {
  const token = headers.get("authorization")?.replace(/^Bearer /, "") ?? "";
  return sessionOfAccessToken(hub, token) ?? sessionOfImToken(hub, headers.get("token") ?? "");
}

/** Answers any HTTP request to the home server or the messaging service. */
export async function answer(hub: Hub, request: Request, address = ""): Promise<Response> {
  const { origin, pathname: path, searchParams: query } = new URL(request.url);
  if (request.method === "OPTIONS") return withHeaders(hub, new Response(null, { status: 204 }));
  const { headers, method } = request;
  const session = sessionOf(hub, headers);
  const account = session?.userID ?? "";
  const turn = async () => {
    await hub.turns.next(account || `from ${networkOf(address)}`);
    // What others could not save is not refused to this one.
    hub.saveIfPossible();
  };
  await turn();
  const body = {
    async readText(limit: number) {
      const isSmall = Number(headers.get("content-length") ?? limit) <= SMALL_TEXT;
      const text =
        isSmall || !account
          ? await readText(request, Math.min(limit, SMALL_TEXT), account)
          : await largeTexts.run(account, () => readText(request, limit, account));
      await turn();
      if (hub.isClosed) throw new HomeError(503, "SERVICE_UNAVAILABLE");
      return text;
    },
    saveBody: (path: string, limit: number, signal: AbortSignal) =>
      saveBody(request, path, limit, signal),
  };
  const restPath = path.startsWith("/im/") ? path.slice("/im".length) : undefined;
  const response = await hub.switches.around(restPath ?? `${method} ${path}`, () =>
    restPath === undefined
      ? answerHome(hub, method, { origin, address, path, query, headers, ...body })
      : answerRest(hub, restPath, headers, body.readText),
  );
  return withHeaders(hub, response);
}

/** The app may come from another address than the server's; it signs in with tokens, not cookies. */
function withHeaders(hub: Hub, response: Response): Response {
  const headers = new Headers(response.headers);
  headers.set("X-Velmar-Instance-Id", hub.shownInstanceId);
  headers.set("X-Content-Type-Options", "nosniff");
  headers.set("Access-Control-Allow-Origin", "*");
  headers.set("Access-Control-Allow-Methods", "GET, POST");
  headers.set("Access-Control-Allow-Headers", ALLOWED_HEADERS);
  headers.set("Access-Control-Expose-Headers", EXPOSED_HEADERS);
  headers.set("Access-Control-Max-Age", "600");
  if (!headers.has("Cache-Control")) headers.set("Cache-Control", "no-store");
  return new Response(response.body, { status: response.status, headers });
}

async function* bodyParts(
  { body }: Request,
  limit: number,
  signal?: AbortSignal,
): AsyncIterable<Uint8Array> {
  const reader = body?.getReader();
  const stop = () => void reader?.cancel();
  signal?.addEventListener("abort", stop);
  // It may have come to an end before anything was read.
  if (signal?.aborted) stop();
  try {
    let size = 0;
    for (let part = await reader?.read(); part?.value; part = await reader?.read()) {
      size += part.value.length;
      if (size > limit) throw new HomeError(413, "PAYLOAD_TOO_LARGE");
      yield part.value;
    }
    signal?.throwIfAborted();
  } finally {
    signal?.removeEventListener("abort", stop);
    await reader?.cancel();
  }
}

/** Memory holds what has come of it until all is there, which may never be. */
async function readText(request: Request, limit: number, account: string): Promise<string> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  const stop = new AbortController();
  const unfinished: Untaken = {
    account,
    bytes: () => size,
    end: () => stop.abort(new HomeError(503, "SERVICE_UNAVAILABLE")),
  };
  try {
    for await (const chunk of bodyParts(request, limit, stop.signal)) {
      chunks.push(chunk);
      size += chunk.length;
      noteUntaken(unfinished);
    }
  } finally {
    forgetUntaken(unfinished);
  }
  return new TextDecoder().decode(Buffer.concat(chunks));
}

/** Piece by piece, however slowly it comes: memory holds none of it. */
function saveBody(request: Request, path: string, limit: number, signal: AbortSignal) {
  return writeFile(path, bodyParts(request, limit, signal), { mode: 0o600 });
}

/** Stands in for `fetch` towards a hub in the same process. */
export function directFetch(hub: Hub): typeof fetch {
  return async (input, init) => {
    const request = new Request(input, init);
    request.signal.throwIfAborted();
    const response = await answer(hub, request);
    request.signal.throwIfAborted();
    if (request.redirect === "error" && response.status >= 300 && response.status < 400) {
      throw new TypeError("fetch failed");
    }
    return Object.defineProperty(response, "url", { value: request.url });
  };
}
