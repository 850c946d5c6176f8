import { z } from "zod";
import { CoreError } from "./CoreError";
import { absoluteUrl, trimmedText, uuid } from "./fields";
import { MAX_CHAT_FOLDERS } from "./limits";

/** The protocol this client speaks; a server that asks for a later one needs a newer client. */
const CLIENT_PROTOCOL_VERSION = 1;

export interface EndpointOptions {
  /** Lets http and ws addresses through, for hosts on this machine or a private network only. */
  readonly allowInsecureHttp?: boolean | undefined;
}

const positive = z.number().int().positive();
const protocolFlag = z.literal(1).optional();

const InstanceCapabilitiesSchema = z
  .object({
    clientMetricsProtocol: protocolFlag,
    generatedUsernameProtocol: protocolFlag,
    messagePinProtocol: protocolFlag,
    groupAdmissionProtocol: protocolFlag,
    groupMediaProtocol: protocolFlag,
    messageMutationProtocol: protocolFlag,
    groupMemberSearchProtocol: protocolFlag,
    groupMentionsProtocol: protocolFlag,
    groupAvatarProtocol: protocolFlag,
    maxChatFolders: z.number().int().min(1).max(MAX_CHAT_FOLDERS).optional(),
    allowPermanentMemberMute: z.boolean().optional(),
  })
  .strict()
  .refine((capabilities) => Object.values(capabilities).some((value) => value !== undefined));

export const InstanceDescriptorSchema = z
  .object({
    schemaVersion: z.literal(1),
    instanceId: uuid,
    name: trimmedText(1, 128),
    registration: z.enum(["open", "closed"]),
    dataAttributions: z.array(z.literal("dbip")).max(1).optional(),
    clientCompatibility: z.object({ minProtocolVersion: positive }).strict(),
    capabilities: InstanceCapabilitiesSchema.optional(),
    im: z.object({ apiUrl: absoluteUrl, wsUrl: absoluteUrl }).strict(),
  })
  .strict();

export type InstanceCapabilities = z.infer<typeof InstanceCapabilitiesSchema>;
export type InstanceDescriptor = z.infer<typeof InstanceDescriptorSchema>;

/** What descriptors of every version have in common: enough to tell that this client is too old for the server. */
const AnyInstanceDescriptorSchema = z.object({
  schemaVersion: positive,
  instanceId: uuid,
  name: trimmedText(1, 128),
  clientCompatibility: z.object({ minProtocolVersion: positive }),
});

export function parseInstanceDescriptor(
  value: unknown,
  options: EndpointOptions = {},
): InstanceDescriptor {
  const common = AnyInstanceDescriptorSchema.safeParse(value);
  if (
    common.success &&
    common.data.clientCompatibility.minProtocolVersion > CLIENT_PROTOCOL_VERSION
  ) {
    throw new CoreError(
      "INCOMPATIBLE_INSTANCE",
      "此服务器需要更新的客户端版本。请更新栎聊后重试。",
    );
  }
  const parsed = InstanceDescriptorSchema.safeParse(value);
  if (!parsed.success) throw new CoreError("INVALID_RESPONSE", "服务器公开信息格式不正确。");
  parseEndpoint(parsed.data.im.apiUrl, "http", options);
  parseEndpoint(parsed.data.im.wsUrl, "ws", options);
  return parsed.data;
}

export function supportsGroupMedia(instance: InstanceDescriptor | undefined | null): boolean {
  return instance?.capabilities?.groupMediaProtocol === 1;
}

/** Scheme, host and port of an address that names nothing more. */
export function parseServerOrigin(text: string, options: EndpointOptions = {}): string {
  const url = parseEndpoint(text, "http", options);
  if (url.pathname !== "/") {
    throw new CoreError("INVALID_SERVER_ORIGIN", "请输入服务器 origin，不包含路径。");
  }
  return url.origin;
}

/** The origin of an address as a person types it: https unless written otherwise. */
export function parseServerAddressInput(text: string, options: EndpointOptions = {}): string {
  const typed = text.trim();
  const hasScheme = /^https?:\/\//i.test(typed);
  const host = typed.replace(/^https?:\/\//i, "").replace(/\/$/, "");
  if (host === "" || /[\s\u0085/\\@?#]/.test(host)) throw malformedAddress();
  return parseServerOrigin(hasScheme ? typed : `https://${typed}`, options);
}

function parseEndpoint(text: string, kind: "http" | "ws", options: EndpointOptions): URL {
  const url = parseUrl(text.trim());
  if (url.username !== "" || url.password !== "" || /[?#]/.test(text)) {
    throw new CoreError("INVALID_SERVER_ORIGIN", "服务器地址不能包含凭据、查询参数或片段。");
  }
  const isPlainLocal =
    url.protocol === `${kind}:` &&
    options.allowInsecureHttp === true &&
    isLocalNetworkHost(url.hostname);
  if (url.protocol !== `${kind}s:` && !isPlainLocal) {
    throw new CoreError(
      "INSECURE_ENDPOINT",
      "服务器必须使用安全连接；本机或局域网测试需显式允许。",
    );
  }
  return url;
}

function parseUrl(text: string): URL {
  try {
    return new URL(text);
  } catch {
    throw malformedAddress();
  }
}

function malformedAddress(): CoreError {
  return new CoreError("INVALID_SERVER_ORIGIN", "服务器地址格式不正确。");
}

export function isLocalNetworkHost(hostname: string): boolean {
  const host = hostname.toLowerCase().replace(/^\[|\]$/g, "");
  if (host === "localhost" || /\.local(host)?$/.test(host) || host === "::1") return true;
  if (/^f[cd][0-9a-f]{2}:/.test(host) || /^fe[89ab][0-9a-f]:/.test(host)) return true;
  const parts = /^(\d{1,3})\.(\d{1,3})\.(\d{1,3})\.(\d{1,3})$/.exec(host)?.slice(1).map(Number);
  if (!parts || parts.some((part) => part > 255)) return false;
  const [first = 0, second = 0] = parts;
  return (
    first === 127 ||
    first === 10 ||
    (first === 192 && second === 168) ||
    (first === 172 && second >= 16 && second <= 31) ||
    (first === 169 && second === 254)
  );
}

/** True for every way in which a URL can write an address of this machine or its network. */
export function isPrivateAddress({ hostname }: URL): boolean {
  const host = hostname.replace(/\.$/, "");
  const [, inIpv6] = /^\[::ffff:([0-9a-f]+):[0-9a-f]+\]$/.exec(host) ?? [];
  if (inIpv6 !== undefined) {
    const start = Number.parseInt(inIpv6, 16);
    return isLocalNetworkHost(`${start >> 8}.${start & 255}.0.0`);
  }
  return isLocalNetworkHost(host) || host === "[::]" || /^0\.[\d.]+$/.test(host);
}
