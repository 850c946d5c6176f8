import type { WebSocket } from "ws";
import type { ClientLink } from "./im/service";

/** With more than this on its way, a client has to take some of it before it gets more. */
const FULL_BYTES = 256 * 1024;
/**
 * When all clients together let this much pile up, the one with the most is cut off. It catches up when it
 * comes back.
 */
const MAX_BYTES = 64 * 1024 * 1024;
const PING_INTERVAL_MS = 30_000;

const full = new Set<WebSocket>();

/** Ends connections until the rest has room. */
function relieve(client: WebSocket): void {
  full.add(client);
  let bytes = 0;
  for (const other of full) {
    if (other.bufferedAmount > FULL_BYTES) bytes += other.bufferedAmount;
    else full.delete(other);
  }
  while (bytes > MAX_BYTES) {
    const [fullest] = [...full].sort((a, b) => b.bufferedAmount - a.bufferedAmount);
    if (!fullest) return;
    bytes -= fullest.bufferedAmount;
    full.delete(fullest);
    fullest.terminate();
  }
}

export function socketLink(client: WebSocket): ClientLink {
  let draining: Promise<void> | undefined;
  let wake = () => {};
  const isFull = () => client.readyState === client.OPEN && client.bufferedAmount > FULL_BYTES;
  client.on("close", () => {
    full.delete(client);
    wake();
  });
  endWhenSilent(client);
  return {
    send(frame) {
      client.send(JSON.stringify(frame), () => isFull() || wake());
      if (client.bufferedAmount > FULL_BYTES) relieve(client);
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
