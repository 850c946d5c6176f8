import { createAccountScope } from "../kernel/accountScope";
import { createApiClient } from "./apiClient";
import type { ApiClientOptions } from "./contract";
import type { ApiFetch } from "./http";

export const ORIGIN = "https://chat.example";
export const INSTANCE = "11111111-1111-1111-1111-111111111111";
export const OTHER_INSTANCE = "22222222-2222-2222-2222-222222222222";
export const NOW = 1_800_000_000_000;
export const EXPIRES = NOW + 3_600_000;
export const OPENIM_USER = "a".repeat(64);
export const OPENIM_PEER = "b".repeat(64);

export const user = {
  id: "33333333-3333-3333-3333-333333333333",
  username: "ann",
  displayName: "Ann",
  openImUserId: OPENIM_USER,
};

export const auth = {
  accessToken: "token-1",
  expiresAt: EXPIRES,
  user,
  im: { token: "im-1", userId: OPENIM_USER },
};

export const descriptor = {
  schemaVersion: 1,
  instanceId: INSTANCE,
  name: "小镇",
  registration: "open",
  clientCompatibility: { minProtocolVersion: 1 },
  capabilities: { clientMetricsProtocol: 1 },
  im: { apiUrl: `${ORIGIN}/im`, wsUrl: "wss://chat.example/ws" },
};

export const scope = createAccountScope({
  serverOrigin: ORIGIN,
  instanceId: INSTANCE,
  userId: user.id,
});

export interface SentRequest {
  readonly route: string;
  readonly path: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: unknown;
  readonly signal: AbortSignal;
}

type Reply = (request: SentRequest) => Response | Promise<Response>;

/** An answer of the confirmed server; a header given as empty text is left out. */
export function reply(
  body: unknown,
  status = 200,
  headers: Readonly<Record<string, string>> = {},
): Response {
  const all = { "X-Velmar-Instance-Id": INSTANCE, ...headers };
  const text = typeof body === "string" ? body : JSON.stringify(body);
  return new Response(status === 204 ? null : text, {
    status,
    headers: Object.entries(all).filter(([, value]) => value !== ""),
  });
}

export function refusal(status: number, code: string, requestId?: string): Response {
  return reply({ code, message: "never shown", requestId }, status);
}

/** Holds an answer back until it is given, or until the request is stopped. */
export function heldReply() {
  let give: (response: Response) => void = () => undefined;
  const held: Reply = ({ signal }) =>
    new Promise((resolve, reject) => {
      give = resolve;
      signal.addEventListener("abort", () => reject(new Error("aborted")));
    });
  return { reply: held, give: (response: Response) => give(response) };
}

/** A client whose server answers by route ("GET /v1/instance"), the query left out. */
export function clientFor(routes: Record<string, Reply>, options: Partial<ApiClientOptions> = {}) {
  const requests: SentRequest[] = [];
  const fetch: ApiFetch = async (url, { method, headers, body, signal }) => {
    const { origin, pathname } = new URL(url);
    const path = url.slice(origin.length);
    const route = `${method} ${pathname}`;
    const request = {
      route,
      path,
      headers,
      body: body === undefined ? undefined : JSON.parse(body),
      signal,
    };
    requests.push(request);
    const answer = routes[route] ?? defaultRoutes[route];
    if (!answer) throw new Error(`No answer for ${route}`);
    return answer(request);
  };
  const client = createApiClient({
    serverOrigin: ORIGIN,
    platform: "android",
    now: () => NOW,
    fetch,
    ...options,
  });
  return {
    client,
    requests,
    routes,
    signIn: async () => {
      await client.discover();
      await client.login({ username: "ann", password: "password" });
      requests.length = 0;
    },
  };
}

const defaultRoutes: Record<string, Reply> = {
  "GET /v1/instance": () => reply(descriptor),
  "POST /v1/auth/login": () => reply(auth),
  "POST /v1/auth/register": () => reply(auth),
};
