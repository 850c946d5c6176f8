import type { IncomingMessage, ServerResponse } from "node:http";
import type { Duplex } from "node:stream";

export interface ServerHandler {
  /** True when it answers the request; any other request is for the web app's files. */
  handle(request: IncomingMessage, response: ServerResponse): boolean | Promise<boolean>;
  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): boolean;
  close(): Promise<void>;
}

export interface ServerHandlerOptions {
  dataDir: string;
  origin: string;
}

export async function createServerHandler(options: ServerHandlerOptions): Promise<ServerHandler> {
  const instance = {
    schemaVersion: 1,
    instanceId: "6f1d2c1e-5f0b-4a57-9c59-1f2f5b1c7a10",
    name: "Pelio Chat",
    registration: "open",
    clientCompatibility: { minProtocolVersion: 1 },
    im: { apiUrl: `${options.origin}/im`, wsUrl: `${options.origin.replace("http", "ws")}/im` },
  };
  return {
    handle(request, response) {
      if (!request.url?.startsWith("/v1/")) return false;
      const found = request.method === "GET" && request.url === "/v1/instance";
      response.writeHead(found ? 200 : 404, { "Content-Type": "application/json" });
      response.end(JSON.stringify(found ? instance : { error: { code: "NOT_FOUND" } }));
      return true;
    },
    upgrade: () => false,
    async close() {},
  };
}
