import type { IncomingMessage } from "node:http";
import { isIP } from "node:net";

export interface VisitorSettings {
  /** The host names that it answers under; every one when absent. */
  hosts?: readonly string[] | undefined;
  /** Addresses of proxies in front of it, which tell who asks. */
  proxies?: readonly string[] | undefined;
}

const LOOPBACK = /^(localhost|.+\.localhost|127(\.\d+){3}|\[::1\]|::1)$/;

export function isThisMachine(host: string): boolean {
  return LOOPBACK.test(host);
}

/**
 * Whether the request comes from a page that may talk to the server, under a name of the server. Any site can
 * have its own name lead to this machine, and send requests here from a browser that runs on it.
 */
export function isWelcome({ headers }: IncomingMessage, { hosts }: VisitorSettings): boolean {
  if (!hosts) return true;
  const isKnown = (address: string) => {
    const name = URL.canParse(address) ? new URL(address).hostname : "";
    return isThisMachine(name) || hosts.includes(name);
  };
  // Phones send no origin.
  return isKnown(`http://${headers.host}`) && (!headers.origin || isKnown(headers.origin));
}

/** Those whose log has named a proxy that is not believed. */
const toldOfProxy = new WeakSet<VisitorSettings>();

/** Where a request comes from, and how it reached the server or the proxy in front of it. */
export function sourceOf(
  { headers, socket }: IncomingMessage,
  settings: VisitorSettings,
): { address: string; isEncrypted: boolean } {
  const { proxies = [] } = settings;
  const address = plainAddress(socket.remoteAddress);
  if (!proxies.includes(address)) {
    if (headers["x-forwarded-for"] && !toldOfProxy.has(settings)) {
      toldOfProxy.add(settings);
      console.error(
        `${address} sends X-Forwarded-For, but is no proxy that the server knows: all who come through it ` +
          "count as one visitor. If it is yours, name it in TRUSTED_PROXY.",
      );
    }
    return { address, isEncrypted: false };
  }
  // Whoever asks may have written the entries before the last, which is the proxy's own.
  const told = String(headers["x-forwarded-for"] ?? "")
    .split(",")
    .at(-1);
  const visitor = plainAddress(told?.trim());
  return {
    // Some proxies hand on whatever they are told, and each invented name would count as one more network.
    address: isIP(visitor) ? visitor : address,
    isEncrypted: headers["x-forwarded-proto"] === "https",
  };
}

/** An IPv4 address may come in the clothes of an IPv6 one. */
function plainAddress(address = ""): string {
  return address.replace(/^::ffff:(?=\d+\.)/, "");
}
