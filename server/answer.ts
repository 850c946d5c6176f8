import { HomeError } from "./failures";
import type { Hub } from "./Hub";
import { answerHome } from "./home/router";
import { answerRest } from "./im/rest";

const ALLOWED_HEADERS =
  "authorization, content-type, x-velmar-platform, token, operationid, cache-control";
const EXPOSED_HEADERS = [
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

/** Answers any HTTP request to the home server or the messaging service. */
export async function answer(hub: Hub, request: Request, address = ""): Promise<Response> {
  const { origin, pathname: path, searchParams: query } = new URL(request.url);
  if (request.method === "OPTIONS") return withHeaders(hub, new Response(null, { status: 204 }));
  const readBytes = (limit: number) => readBody(request, limit);
  const readText = async (limit = Number.MAX_SAFE_INTEGER) =>
    new TextDecoder().decode(await readBytes(limit));
  const { headers, method } = request;
  const restPath = path.startsWith("/im/") ? path.slice("/im".length) : undefined;
  const response = await hub.switches.around(restPath ?? `${method} ${path}`, () =>
    restPath === undefined
      ? answerHome(hub, method, { origin, address, path, query, headers, readText, readBytes })
      : answerRest(hub, restPath, headers, readText),
  );
  return withHeaders(hub, response);
}

/** The app may come from another address than the server's; it signs in with tokens, not cookies. */
function withHeaders(hub: Hub, response: Response): Response {
  const headers = new Headers(response.headers);
  headers.set("X-Velmar-Instance-Id", hub.shownInstanceId);
  headers.set("Access-Control-Allow-Origin", "*");
  headers.set("Access-Control-Allow-Methods", "GET, POST");
  headers.set("Access-Control-Allow-Headers", ALLOWED_HEADERS);
  headers.set("Access-Control-Expose-Headers", EXPOSED_HEADERS);
  headers.set("Access-Control-Max-Age", "600");
  if (!headers.has("Cache-Control")) headers.set("Cache-Control", "no-store");
  return new Response(response.body, { status: response.status, headers });
}

async function readBody(request: Request, limit: number): Promise<Uint8Array> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  const reader = request.body?.getReader();
  for (let part = await reader?.read(); part?.value; part = await reader?.read()) {
    size += part.value.length;
    if (size > limit) {
      await reader?.cancel();
      throw new HomeError(413, "PAYLOAD_TOO_LARGE");
    }
    chunks.push(part.value);
  }
  return Buffer.concat(chunks);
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
