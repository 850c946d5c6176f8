import type { Duplex } from "node:stream";
import type { WebSocket } from "ws";
import type { ClientLink } from "./im/service";

/** With more than this on its way, a client has to take some of it before it gets more. */
const FULL_BYTES = 256 * 1024;
/** A client that lets this much pile up is cut off, and catches up when it comes back. */
const MAX_BYTES = 32 * 1024 * 1024;
const PING_INTERVAL_MS = 30_000;

export function socketLink(client: WebSocket, socket: Duplex): ClientLink {
  let draining: Promise<void> | undefined;
  let wake = () => {};
  const isFull = () => client.readyState === client.OPEN && client.bufferedAmount > FULL_BYTES;
  client.on("close", () => wake());
  endWhenSilent(client);
  return {
    send(frame) {
      // What is sent in one go leaves in one piece.
      socket.cork();
      process.nextTick(() => socket.uncork());
      client.send(JSON.stringify(frame), () => isFull() || wake());
      if (client.bufferedAmount > MAX_BYTES) client.terminate();
    },
    close: () => client.close(),
    drained() {
      if (!isFull()) return undefined;
      draining ??= new Promise((resolve) => {
        wake = () => {
          draining = undefined;
          resolve();
        };
      });
      return draining;
    },
  };
}

/** A device that lost its network says no goodbye. Any client answers a ping by itself. */
function endWhenSilent(client: WebSocket): void {
  let unanswered = 0;
  client.on("pong", () => {
    unanswered = 0;
  });
  const timer = setInterval(() => {
    // What it has to take first stands before the ping.
    if (unanswered > (client.bufferedAmount > 0 ? 3 : 0)) client.terminate();
    unanswered += 1;
    client.ping();
  }, PING_INTERVAL_MS);
  client.on("close", () => clearInterval(timer));
}
