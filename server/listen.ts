import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { logFailure } from "./failureLog";
import { createServerHandler } from "./http";
import { serveStatic } from "./static";
import { isThisMachine, isWelcome } from "./visitors";

export interface ServerSettings {
  /** 0 takes any free port. */
  port: number;
  /** The name or address to listen on, which people open in their browser too. */
  host: string;
  dataDir: string;
  /** The built web app. */
  webDir: string;
  /** Further names that it answers under while it listens on this machine only, such as a proxy's. */
  allowedHosts?: readonly string[];
  /** Addresses of proxies whose word counts on who asks. */
  proxies?: readonly string[];
}

export interface RunningServer {
  /** Where the app and its chat server answer, without a final slash. */
  origin: string;
  /** How many people its data knows; undefined when it began without any. */
  accounts: number | undefined;
  close(): Promise<void>;
}

const SILENCE_MS = 120_000;
const NOT_WELCOME =
  "This server answers pages of its own machine only. ALLOWED_HOSTS names others that may reach it.\n";

/** One process, one port: the web app, and the chat server that it talks to. */
export async function startServer(settings: ServerSettings): Promise<RunningServer> {
  const { host, dataDir, webDir } = settings;
  // A request may take as long as it gets on: a film on a slow line needs many minutes.
  const http = createServer({ requestTimeout: 0, headersTimeout: 60_000 });
  http.setTimeout(SILENCE_MS);
  // The port comes first: a second server on it fails here, before it touches the first one's data.
  http.listen(settings.port, host === "localhost" ? "127.0.0.1" : host);
  await once(http, "listening");
  const { port } = http.address() as AddressInfo;
  const origin = `http://${host.includes(":") ? `[${host}]` : host}:${port}`;

  const { allowedHosts = [], proxies } = settings;
  const visitors = { hosts: isThisMachine(host) ? allowedHosts : undefined, proxies };
  const opening = createServerHandler({ dataDir, origin, visitors });
  http.on("request", async (request, response) => {
    try {
      if (!isWelcome(request, visitors)) {
        response.writeHead(403, { "Content-Type": "text/plain" }).end(NOT_WELCOME);
        return;
      }
      const chat = await opening;
      if (await chat.handle(request, response)) return;
      await serveStatic(webDir, request, response);
    } catch (error) {
      reportFailure(error, request, response);
    }
  });
  http.on("upgrade", async (request, socket, head) => {
    socket.on("error", () => socket.destroy());
    const chat = isWelcome(request, visitors) ? await opening.catch(() => undefined) : undefined;
    if (!chat?.upgrade(request, socket, head)) socket.destroy();
  });

  const close = async () => {
    const closed = once(http, "close");
    http.close();
    const chat = await opening.catch(() => undefined);
    await chat?.close();
    http.closeAllConnections();
    await closed;
  };
  try {
    const { hub } = await opening;
    const accounts = hub.isNew ? undefined : [...hub.tables.account.firsts()].length;
    return { origin, accounts, close };
  } catch (error) {
    await close();
    throw error;
  }
}

function reportFailure(error: unknown, request: IncomingMessage, response: ServerResponse): void {
  // A client that left in the middle of its answer is no fault of the server.
  if (response.destroyed) return;
  // The query may carry a token, so the log leaves it out.
  logFailure(error, `${request.method} ${request.url?.split("?", 1)[0]} failed:`);
  if (response.headersSent) response.destroy();
  else response.writeHead(500).end();
}
