import type { IncomingMessage, ServerResponse } from "node:http";
import type { Duplex } from "node:stream";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import { type WebSocket, WebSocketServer } from "ws";
import { accountOf, answer, isServerPath } from "./answer";
import { FairQueue } from "./FairQueue";
import { HomeError } from "./failures";
import { Hub } from "./Hub";
import { removeUnusedFiles } from "./home/unusedFiles";
import { openService } from "./im/service";
import { networkOf } from "./network";
import { LostAnswer } from "./Switches";
import { socketLink } from "./socketLink";
import { forgetUntaken, noteUntaken, type Untaken } from "./untaken";
import { sourceOf, type VisitorSettings } from "./visitors";

export interface ServerHandler {
  /** The state behind it, for tests that want to look or to provoke failures. */
  readonly hub: Hub;
  /** True when it answers the request; any other request is for the web app's files. */
  handle(request: IncomingMessage, response: ServerResponse): boolean | Promise<boolean>;
  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): boolean;
  close(): Promise<void>;
}

export interface ServerHandlerOptions {
  dataDir: string;
  /** Where the server is reached when a request does not tell. */
  origin: string;
  visitors?: VisitorSettings;
}

const HOUR_MS = 3_600_000;
const MAX_FRAME_BYTES = 1024 * 1024;
const SOCKET_PATH = "/im";
/** A client that takes nothing of its answer for this long is gone. */
const STALLED_MS = 60_000;
/** Memory holds an answer until it is taken, and some have megabytes. */
const answers = new FairQueue({ each: 16 });

export async function createServerHandler(options: ServerHandlerOptions): Promise<ServerHandler> {
  const { dataDir, visitors = {} } = options;
  const hub = new Hub({ dataDir });
  const housekeeping = setInterval(() => void removeUnusedFiles(hub), HOUR_MS).unref();
  const sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME_BYTES });
  return {
    hub,
    async handle(request, response) {
      const { address, isEncrypted } = sourceOf(request, visitors);
      const url = requestUrl(request, options.origin, isEncrypted ? "https" : "http");
      // A web request can't carry this method; it is refused with those for the files.
      if (!isServerPath(url.pathname) || request.method === "TRACE") return false;
      try {
        const asked = toWebRequest(request, url);
        const account = accountOf(hub, asked.headers);
        const respond = async () => reply(await answer(hub, asked, address), response, account);
        await (account ? answers.run(account, respond) : respond());
      } catch (error) {
        if (!(error instanceof LostAnswer)) throw error;
        response.destroy();
      }
      return true;
    },
    upgrade(request, socket, head) {
      if (requestUrl(request, options.origin).pathname !== SOCKET_PATH) return false;
      if (hub.switches.offline) return false;
      const { address } = sourceOf(request, visitors);
      const open = (client: WebSocket) => {
        const service = openService(hub, socketLink(client, socket));
        client.on("message", (data) => {
          const full = service.receive(String(data));
          if (!full) return;
          client.pause();
          void full.then(() => client.resume());
        });
        client.on("close", service.closed);
        client.on("error", () => client.terminate());
      };
      void hub.turns.next(`from ${networkOf(address)}`).then(() => {
        if (hub.isClosed) socket.destroy();
        else sockets.handleUpgrade(request, socket, head, open);
      });
      return true;
    },
    async close() {
      clearInterval(housekeeping);
      hub.close();
      for (const client of sockets.clients) client.terminate();
      sockets.close();
    },
  };
}

/** People may open the server under any of its names; its answers name the same one. */
function requestUrl(request: IncomingMessage, origin: string, scheme = "http"): URL {
  const { host = "" } = request.headers;
  const named = `${scheme}://${host}`;
  const base = /^[\w.:[\]-]+$/.test(host) && URL.canParse(named) ? named : origin;
  const path = request.url?.startsWith("/") ? request.url : "/";
  return new URL(new URL(base).origin + path);
}

function toWebRequest(request: IncomingMessage, url: URL): Request {
  const { method = "GET" } = request;
  const headers = new Headers();
  for (const [name, value] of Object.entries(request.headers)) {
    if (typeof value === "string") headers.set(name, value);
  }
  if (method === "GET" || method === "HEAD") return new Request(url, { method, headers });
  const body = bodyOf(request);
  return new Request(url, { method, headers, body, duplex: "half" } as RequestInit);
}

/**
 * What nobody reads is let through unread: left in the connection, it would stand before the client's
 * next request.
 */
function bodyOf(request: IncomingMessage): globalThis.ReadableStream<Uint8Array> {
  const chunks = request.iterator({ destroyOnReturn: false });
  return new globalThis.ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        const { done, value } = await chunks.next().catch(() => {
          // The client broke off, so nobody reads this refusal.
          throw new HomeError(400, "VALIDATION_ERROR");
        });
        if (done) controller.close();
        else controller.enqueue(new Uint8Array(value as Buffer));
      },
      async cancel() {
        await chunks.return?.();
        request.resume();
      },
    },
    { highWaterMark: 0 },
  );
}

async function reply(answered: Response, response: ServerResponse, account: string): Promise<void> {
  response.setTimeout(STALLED_MS, () => response.destroy());
  response.writeHead(answered.status, Object.fromEntries(answered.headers));
  if (!answered.body) {
    response.end();
    return;
  }
  const untaken: Untaken = {
    account,
    bytes: () => response.writableLength,
    end: () => response.destroy(),
  };
  noteUntaken(untaken);
  try {
    await pipeline(Readable.fromWeb(answered.body as ReadableStream), response);
  } finally {
    forgetUntaken(untaken);
  }
}
