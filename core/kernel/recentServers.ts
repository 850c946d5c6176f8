import { z } from "zod";
import { CoreError } from "./CoreError";
import { boundedText, trimmedText, uuid } from "./fields";
import { type EndpointOptions, type InstanceDescriptor, parseServerOrigin } from "./instance";
import { UsernameSchema } from "./signInRecords";

/** The servers a person has entered, the latest first. Every list here is a new one. */

export const RECENT_SERVER_LIMIT = 5;

const RecentServerSchema = z
  .object({
    serverOrigin: boundedText(1, 2048),
    instanceId: uuid.transform((id) => id.toLowerCase()),
    name: trimmedText(1, 128),
    rememberedUsername: UsernameSchema.optional(),
  })
  .strict();
export type RecentServer = z.infer<typeof RecentServerSchema>;

/** Names one server: another instance may answer at the same address one day. */
export type ServerIdentity = Pick<RecentServer, "serverOrigin" | "instanceId">;

const RecentServersSchema = z
  .object({
    schemaVersion: z.literal(1),
    servers: z.array(RecentServerSchema).max(RECENT_SERVER_LIMIT),
  })
  .strict();

export function parseRecentServers(document: unknown, options: EndpointOptions): RecentServer[] {
  const parsed = RecentServersSchema.safeParse(document);
  if (!parsed.success) throw new CoreError("INVALID_RESPONSE", "最近服务器记录格式不正确。");
  const origins = new Set<string>();
  for (const { serverOrigin } of parsed.data.servers) {
    if (parseOrigin(serverOrigin, options) !== serverOrigin || origins.has(serverOrigin)) {
      throw new CoreError("INVALID_RESPONSE", "最近服务器记录包含非规范或重复地址。");
    }
    origins.add(serverOrigin);
  }
  return parsed.data.servers.map(canonical);
}

export function createRecentServer(
  serverOrigin: string,
  instance: Pick<InstanceDescriptor, "instanceId" | "name">,
  options: EndpointOptions,
): RecentServer {
  const { instanceId, name } = instance;
  return RecentServerSchema.parse({
    serverOrigin: parseOrigin(serverOrigin, options),
    instanceId,
    name,
  });
}

/** The entry whose address now answers as another server. */
export function changedRecentServerIdentity(
  servers: readonly RecentServer[],
  found: ServerIdentity,
): RecentServer | undefined {
  return servers.find(
    (server) => server.serverOrigin === found.serverOrigin && !isSameServer(server, found),
  );
}

export function rememberRecentServer(
  servers: readonly RecentServer[],
  entered: RecentServer,
): RecentServer[] {
  const known = servers.find((server) => isSameServer(server, entered));
  const first = canonical({ ...entered, rememberedUsername: known?.rememberedUsername });
  const others = servers.filter((server) => server.serverOrigin !== entered.serverOrigin);
  return [first, ...others.map(canonical)].slice(0, RECENT_SERVER_LIMIT);
}

export function updateRememberedUsername(
  servers: readonly RecentServer[],
  changed: ServerIdentity,
  username: string | undefined,
): RecentServer[] {
  const rememberedUsername = username === undefined ? undefined : UsernameSchema.parse(username);
  return servers.map((server) =>
    canonical(isSameServer(server, changed) ? { ...server, rememberedUsername } : server),
  );
}

export function isSameServer(one: ServerIdentity, other: ServerIdentity): boolean {
  return (
    one.serverOrigin === other.serverOrigin &&
    one.instanceId.toLowerCase() === other.instanceId.toLowerCase()
  );
}

/** Fields in their stored order, the user name only where there is one. */
function canonical({ serverOrigin, instanceId, name, rememberedUsername }: RecentServer) {
  return { serverOrigin, instanceId, name, ...(rememberedUsername && { rememberedUsername }) };
}

/** A URL parser silently drops what this refuses. */
function parseOrigin(text: string, options: EndpointOptions): string {
  if (text.length > 2048 || /[\u0000-\u0020\u007f\\]/.test(text)) {
    throw new CoreError("INVALID_SERVER_ORIGIN", "最近服务器地址格式不正确。");
  }
  return parseServerOrigin(text, options);
}
