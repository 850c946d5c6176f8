import { z } from "zod";
import {
  type OpenImClientFrame,
  type OpenImConnectionHandlers,
  OpenImErrorCode,
  type OpenImEvent,
  type OpenImRemoteCallName,
  type OpenImServerFrame,
  type OpenImTransport,
} from "../../core/index";
import type { ServiceConnection } from "../Connections";
import { HomeError, ServiceError } from "../failures";
import type { Hub } from "../Hub";
import { sessionOfImToken } from "../home/sessions";
import { runCall } from "./calls";
import { missedEvents } from "./missed";

export const soon = setImmediate;

const frameSchema = z.discriminatedUnion("type", [
  z.object({
    type: z.literal("login"),
    userID: z.string().max(256),
    token: z.string().max(1024),
    position: z.number().int().min(0).optional(),
  }),
  z.object({
    type: z.literal("call"),
    id: z.string().min(1).max(128),
    name: z.string().max(64) as unknown as z.ZodType<OpenImRemoteCallName>,
    argument: z.unknown(),
    operationID: z.string().max(256),
  }),
  z.object({ type: z.literal("ping") }),
]);

/** The service's end of one connection of the messaging library. */
export interface ServiceEnd {
  /** Takes whatever the client sent; what is no frame ends the connection. */
  receive(value: unknown): void;
  closed(): void;
}

/** `send` and `close` act on the client's end. */
export function openService(
  hub: Hub,
  send: (frame: OpenImServerFrame) => void,
  close: () => void,
): ServiceEnd {
  let connection: ServiceConnection | undefined;

  function signIn({ userID, token, position }: OpenImClientFrame & { type: "login" }): void {
    const session = sessionOfImToken(hub, token);
    if (!session || session.userID !== userID || session.expiresAt <= hub.now()) {
      send({ type: "refused", reason: session?.userID === userID ? "expired" : "invalid" });
      close();
      return;
    }
    connection = { userID, sessionID: session.id, send, close };
    send({ type: "accepted" });
    const start: OpenImEvent[] = [
      { name: "OnConnectSuccess", payload: undefined },
      { name: "OnSyncServerStart", payload: undefined },
    ];
    send({ type: "events", events: start });
    if (position !== undefined) {
      for (const events of missedEvents(hub, userID, position)) send({ type: "events", events });
    }
    const end: OpenImEvent[] = [{ name: "OnSyncServerFinish", payload: undefined }];
    send({ type: "events", events: end, position: hub.store.order });
    hub.connections.add(connection);
  }

  function answer(frame: OpenImClientFrame & { type: "call" }, from: ServiceConnection): void {
    const { id, name, argument, operationID } = frame;
    const change = hub.switches.take(name);
    const reply = (result: OpenImServerFrame) => {
      if (change?.loseAnswer) close();
      else if (change?.delayMs) setTimeout(() => send(result), change.delayMs);
      else send(result);
    };
    if (change?.code !== undefined) {
      reply({ type: "failure", id, code: Number(change.code), message: change.message ?? "" });
      return;
    }
    try {
      const caller = { userID: from.userID, operationID, connection: from };
      const value = runCall(hub, caller, name, argument, id);
      hub.save();
      reply({ type: "result", id, value });
    } catch (error) {
      reply({ type: "failure", id, ...failure(error) });
    }
  }

  function handle(frame: OpenImClientFrame): void {
    if (frame.type === "login" && !connection) {
      signIn(frame);
      return;
    }
    const session = connection && hub.tables.session.get(connection.sessionID);
    if (connection && (!session || session.expiresAt <= hub.now())) {
      send({ type: "refused", reason: "expired" });
      close();
    } else if (frame.type === "ping") send({ type: "pong" });
    else if (frame.type === "call" && connection) answer(frame, connection);
    else close();
  }

  return {
    receive(value) {
      const frame = frameSchema.safeParse(value).data as OpenImClientFrame | undefined;
      // Whoever was about to sign in when the server ended has to go too.
      if (!frame || hub.isClosed) {
        close();
        return;
      }
      try {
        handle(frame);
      } catch (error) {
        // What fails for one connection must not end the server for all.
        console.error(error);
        close();
      }
    },
    closed() {
      if (!connection) return;
      hub.connections.remove(connection);
      noteLastSeen(hub, connection.userID);
      connection = undefined;
    },
  };
}

export function failure(error: unknown): { code: number; message: string } {
  if (error instanceof ServiceError) return { code: error.code, message: error.message };
  if (error instanceof HomeError) return { code: OpenImErrorCode.ArgsError, message: error.code };
  console.error(error);
  return { code: 500, message: "ServerInternalError" };
}

function noteLastSeen(hub: Hub, userID: string): void {
  const account = hub.account(userID);
  if (!account || hub.connections.isOnline(userID) || hub.isClosed) return;
  const { order: _, ...row } = account;
  // Nobody waits for this: it goes into the file with the next change.
  hub.store.put("account", userID, "", { ...row, lastSeenAt: hub.now() });
}

/** The library's way to a hub in the same process. Frames travel as text, as over a socket. */
export function directTransport(hub: Hub): OpenImTransport {
  // Each frame takes a turn of its own, as over a socket, whatever a test does to the timers.
  return {
    connect(_address, handlers: OpenImConnectionHandlers) {
      let isClosed = false;
      const close = () => {
        if (isClosed) return;
        isClosed = true;
        service.closed();
        // After the frames that are still on their way.
        soon(handlers.onClose);
      };
      const service = openService(
        hub,
        (frame) => {
          const text = JSON.stringify(frame);
          if (!isClosed) soon(() => handlers.onFrame(JSON.parse(text)));
        },
        close,
      );
      if (hub.switches.offline || hub.isClosed) close();
      else soon(handlers.onOpen);
      return {
        send(frame) {
          const text = JSON.stringify(frame);
          soon(() => isClosed || service.receive(JSON.parse(text)));
        },
        close,
      };
    },
  };
}
