import type { Duplex } from "node:stream";
import type { WebSocket } from "ws";
import type { OpenImServerFrame } from "../core/openim/library/wire";
import type { ClientLink } from "./im/service";
import { forgetUntaken, noteUntaken, type Untaken } from "./untaken";

/** With more than this on its way, a client has to take some of it before it gets more. */
const FULL_BYTES = 256 * 1024;
/** Signing in takes a few hundred. */
const MAX_BYTES_OF_STRANGERS = 16 * 1024;
const PING_INTERVAL_MS = 30_000;
/** Each wakes a phone that sleeps. The README has proxies keep a quiet line for 4 minutes: it has to stay below. */
const RESTING_PING_INTERVAL_MS = 210_000;

const written = new WeakMap<OpenImServerFrame, Buffer>();

/** What goes to many lies here once, however long each takes for it. */
function bytesOf(frame: OpenImServerFrame): Buffer {
  const bytes = written.get(frame) ?? Buffer.from(JSON.stringify(frame));
  written.set(frame, bytes);
  return bytes;
}

export function socketLink(client: WebSocket, socket: Duplex): ClientLink {
  /** What came of a frame that is not whole yet. */
  let unfinished = 0;
  const untaken: Untaken = {
    account: "",
    bytes: () => client.bufferedAmount + unfinished,
    end: () => client.terminate(),
  };
  const weigh = () => {
    if (untaken.bytes() > FULL_BYTES) noteUntaken(untaken);
    else forgetUntaken(untaken);
  };
  socket.prependListener("data", (part: Buffer) => {
    unfinished += part.length;
    if (!untaken.account && unfinished > MAX_BYTES_OF_STRANGERS) client.terminate();
    else weigh();
  });
  client.on("message", () => {
    unfinished = 0;
  });
  let draining: Promise<void> | undefined;
  let wake = () => {};
  const isFull = () => client.readyState === client.OPEN && client.bufferedAmount > FULL_BYTES;
  client.on("close", () => {
    forgetUntaken(untaken);
    wake();
  });
  return {
    rest: endWhenSilent(client),
    belongTo(userID) {
      untaken.account = userID;
    },
    send(frame) {
      // What is sent in one go leaves in one piece.
      socket.cork();
      process.nextTick(() => socket.uncork());
      client.send(bytesOf(frame), { binary: false }, () => isFull() || wake());
      weigh();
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

/**
 * A device that lost its network says no goodbye. Any client answers a ping by itself. Gives what to call when it rests,
 * and gets fewer of them.
 */
function endWhenSilent(client: WebSocket): (isResting: boolean) => void {
  let unanswered = 0;
  client.on("pong", () => {
    unanswered = 0;
  });
  let isResting = false;
  const ping = () => {
    // What it has to take first stands before the ping. The span of one that rests is long enough for it.
    const isBusy = client.bufferedAmount > 0 && !isResting;
    if (unanswered > (isBusy ? 3 : 0)) client.terminate();
    unanswered += 1;
    client.ping();
  };
  let timer = setInterval(ping, PING_INTERVAL_MS);
  client.on("close", () => clearInterval(timer));
  return (rests) => {
    // One that rests has just been heard of, and is left alone for the whole span.
    if (!rests && !isResting) return;
    isResting = rests;
    clearInterval(timer);
    timer = setInterval(ping, rests ? RESTING_PING_INTERVAL_MS : PING_INTERVAL_MS);
  };
}
