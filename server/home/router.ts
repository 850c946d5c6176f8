import { randomUUID } from "node:crypto";
import { logFailure } from "../failureLog";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import { accountRoutes } from "./account";
import { authRoutes } from "./auth";
import { avatarRoutes } from "./avatars";
import { contactRoutes } from "./contacts";
import { groupRoutes } from "./groups";
import { instanceRoutes } from "./instance";
import { mediaRoutes } from "./media";
import { organizationRoutes } from "./organization";
import { pinRoutes } from "./pins";
import { presenceRoutes } from "./presence";
import { pushDeviceRoutes } from "./pushDevices";
import { pushRelayRoutes } from "./pushRelay";
import type { AccountRequest, Answer, HomeRequest, Route } from "./route";
import { safetyRoutes } from "./safety";
import { sessionOfAccessToken } from "./sessions";

const ROUTES: readonly Route[] = [
  ...instanceRoutes,
  ...authRoutes,
  ...accountRoutes,
  ...safetyRoutes,
  ...organizationRoutes,
  ...avatarRoutes,
  ...contactRoutes,
  ...groupRoutes,
  ...pinRoutes,
  ...presenceRoutes,
  ...mediaRoutes,
  ...pushDeviceRoutes,
  ...pushRelayRoutes,
];

/** Answers one request to a path below "/v1/". */
export async function answerHome(
  hub: Hub,
  method: string,
  request: Omit<HomeRequest, "hub" | "params">,
): Promise<Response> {
  try {
    const answer = await run(hub, method, request);
    hub.save();
    return toResponse(answer);
  } catch (error) {
    hub.takeBack();
    return errorResponse(error);
  }
}

async function run(
  hub: Hub,
  method: string,
  request: Omit<HomeRequest, "hub" | "params">,
): Promise<Answer> {
  for (const route of ROUTES) {
    const params = route.method === method && matchPath(route.path, request.path);
    if (!params) continue;
    const full = { ...request, hub, params };
    return route.run((route.isOpen ? full : signedIn(full)) as AccountRequest);
  }
  throw new HomeError(404, "NOT_FOUND");
}

/** A body may take long to arrive, and the device be signed out by then. */
function signedIn(request: HomeRequest): AccountRequest {
  const { hub, headers, readText } = request;
  const assertSignedIn = () => void identityOf(hub, headers);
  return {
    ...request,
    ...identityOf(hub, headers),
    assertSignedIn,
    async readText(limit) {
      const text = await readText(limit);
      assertSignedIn();
      return text;
    },
  };
}

function identityOf(hub: Hub, headers: Headers): Pick<AccountRequest, "account" | "session"> {
  const token = /^Bearer (.+)$/.exec(headers.get("authorization") ?? "")?.[1];
  if (!token) throw new HomeError(401, "AUTH_REQUIRED");
  const session = sessionOfAccessToken(hub, token);
  const account = session && hub.account(session.userID);
  if (!account || session.expiresAt <= hub.now()) throw new HomeError(401, "AUTH_EXPIRED");
  return { account, session };
}

/** `:name` stands for any one part of the path. */
function matchPath(pattern: string, path: string): Record<string, string> | undefined {
  const wanted = pattern.split("/");
  const given = path.split("/");
  if (wanted.length !== given.length) return undefined;
  const params: Record<string, string> = {};
  for (const [index, part] of wanted.entries()) {
    const value = given[index] ?? "";
    if (part.startsWith(":")) params[part.slice(1)] = decodePart(value);
    else if (part !== value) return undefined;
  }
  return params;
}

function decodePart(value: string): string {
  try {
    return decodeURIComponent(value);
  } catch {
    throw new HomeError(400, "VALIDATION_ERROR");
  }
}

function toResponse(answer: Answer): Response {
  if (answer instanceof Response) return answer;
  return answer === undefined ? new Response(null, { status: 204 }) : Response.json(answer);
}

/** What the system calls a full disk, and what this machine can't do. */
const TROUBLES: Readonly<Record<string, [status: number, code: string]>> = {
  ENOSPC: [507, "MEDIA_STORAGE_FULL"],
  ENOTSUP: [503, "MEDIA_UNAVAILABLE"],
};

function errorResponse(error: unknown): Response {
  if (error instanceof HomeError) {
    return Response.json({ code: error.code, message: "" }, { status: error.status });
  }
  // People are shown it, and the keeper finds it in the log.
  const requestId = randomUUID();
  logFailure(error, requestId);
  const trouble = TROUBLES[(error as NodeJS.ErrnoException).code ?? ""];
  const [status, code] = trouble ?? [500, "SERVICE_UNAVAILABLE"];
  return Response.json({ code, message: "", requestId }, { status });
}
