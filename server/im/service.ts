import { z } from "zod";
import type { OpenImEvent } from "../../core/openim/library/events";
import { OpenImErrorCode } from "../../core/openim/library/values";
import {
  OPENIM_CHANGES,
  type OpenImClientFrame,
  type OpenImConnectionHandlers,
  type OpenImRemoteCallName,
  type OpenImServerFrame,
  type OpenImTransport,
} from "../../core/openim/library/wire";
import type { ServiceConnection } from "../Connections";
import { logFailure } from "../failureLog";
import { HomeError, ServiceError } from "../failures";
import type { Hub } from "../Hub";
import { changeAccount } from "../home/accounts";
import { sessionOfImToken } from "../home/sessions";
import { parseJson } from "../json";
import type { SessionRow } from "../store/records";
import { slicedWork, soon } from "../Turns";
import { runCall } from "./calls";
import { key } from "./callTable";
import { missedEvents } from "./missed";

const frameSchema = z.discriminatedUnion("type", [
  z.object({
    type: z.literal("login"),
    userID: z.string().max(256),
    token: z.string().max(1024),
    position: z.number().int().min(0).optional(),
  }),
  z.object({
    type: z.literal("call"),
    id: key(128),
    name: z.string().max(64) as unknown as z.ZodType<OpenImRemoteCallName>,
    argument: z.unknown(),
    operationID: z.string().max(256),
    position: z.number().int().min(0).optional(),
  }),
  z.object({ type: z.literal("ping"), rests: z.boolean().optional() }),
]);

/** The way to one client. */
export interface ClientLink {
  send(frame: OpenImServerFrame): void;
  close(): void;
  /** Somebody has signed in. */
  belongTo?(userID: string): void;
  /** The client sleeps, or no longer does. */
  rest?(isResting: boolean): void;
  /** Resolves when the client has taken what was sent to it; undefined when little is on its way. */
  drained?(): Promise<void> | undefined;
}

/** The service's end of one connection of the messaging library. */
export interface ServiceEnd {
  /**
   * Takes whatever the client sent; what is no frame ends the connection. Gives a promise when it can't
   * take more for now.
   */
  receive(text: string): Promise<void> | undefined;
  closed(): void;
}

const LONGEST_TIMER_MS = 2_147_483_647;
const MAX_WAITING_FRAMES = 16;
/** Signing in takes one. */
const MAX_FRAMES_OF_STRANGERS = 8;
const SIGN_IN_LIMIT_MS = 30_000;

export function openService(hub: Hub, link: ClientLink): ServiceEnd {
  let connection: ServiceConnection | undefined;
  let sessionEnd: ReturnType<typeof setTimeout> | undefined;
  const waiting: string[] = [];
  let framesOfStranger = 0;
  let working: Promise<void> | undefined;
  let isClosed = false;
  const signInEnd = setTimeout(() => connection || link.close(), SIGN_IN_LIMIT_MS);

  function refuse(reason: "expired" | "invalid"): void {
    link.send({ type: "refused", reason });
    link.close();
  }

  async function signIn({ userID, token, position }: OpenImClientFrame & { type: "login" }) {
    const session = sessionOfImToken(hub, token);
    if (!session || session.userID !== userID || session.expiresAt <= hub.now()) {
      refuse(session?.userID === userID ? "expired" : "invalid");
      return;
    }
    hub.leftSignIns.comeBack(session.id);
    // Of what can't be saved nobody is told.
    hub.saveIfPossible();
    const { send, close } = link;
    const own: ServiceConnection = { userID, sessionID: session.id, isSynced: false, send, close };
    connection = own;
    hub.connections.add(own);
    endWith(session);
    link.belongTo?.(userID);
    send({ type: "accepted", now: hub.now() });
    const start: OpenImEvent[] = [
      { name: "OnConnectSuccess", payload: undefined },
      { name: "OnSyncServerStart", payload: undefined },
    ];
    send({ type: "events", events: start });
    if (position !== undefined) await tellMissed(own, position);
    if (connection !== own) return;
    const end: OpenImEvent[] = [{ name: "OnSyncServerFinish", payload: undefined }];
    send({ type: "events", events: end, position: hub.store.order });
    own.isSynced = true;
  }

  /** Others are served meanwhile, so that more may have come by its end. */
  async function tellMissed(own: ServiceConnection, position: number): Promise<void> {
    const pause = slicedWork();
    let told = position;
    while (told < hub.store.order) {
      const reached = hub.store.order;
      for (const events of missedEvents(hub, own.userID, told)) {
        if (events.length > 0) link.send({ type: "events", events });
        await link.drained?.();
        await pause();
        // One that had to make room for newer ones may take its time to close.
        if (!hub.connections.of(own.userID).includes(own)) return;
        hub.saveIfPossible();
      }
      told = reached;
    }
  }

  function rest(isResting: boolean): void {
    link.rest?.(isResting);
    if (!connection) return;
    // A phone that connects again in its pocket says so at once: nobody has looked at it.
    const isPutAway = isResting && connection.rests === false;
    connection.rests = isResting;
    if (isPutAway) noteLastSeen(hub, connection.userID);
  }

  /** Also when the client says nothing more. */
  function endWith(session: SessionRow): void {
    const left = session.expiresAt - hub.now();
    if (left <= 0) refuse("expired");
    else sessionEnd = setTimeout(() => endWith(session), Math.min(left, LONGEST_TIMER_MS));
  }

  function answer(frame: OpenImClientFrame & { type: "call" }, from: ServiceConnection): void {
    const { id, name, argument, operationID, position } = frame;
    const change = hub.switches.take(name);
    const reply = (result: OpenImServerFrame) => {
      if (change?.loseAnswer) link.close();
      else if (change?.delayMs) setTimeout(() => link.send(result), change.delayMs);
      else link.send(result);
    };
    if (change?.code !== undefined) {
      reply({ type: "failure", id, code: Number(change.code), message: change.message ?? "" });
      return;
    }
    const caller = { userID: from.userID, operationID, position, connection: from };
    // Whoever only reads is told what is saved, and is not refused for what others could not save.
    if (!OPENIM_CHANGES.has(name)) hub.saveIfPossible();
    hub.change(
      () => runCall(hub, caller, name, argument, id),
      (value) => reply({ type: "result", id, value }),
      (error) => reply({ type: "failure", id, ...failure(error) }),
    );
  }

  async function handle(text: string): Promise<void> {
    const frame = frameSchema.safeParse(parseJson(text)).data as OpenImClientFrame | undefined;
    if (!connection) framesOfStranger += 1;
    // Whoever was about to sign in when the server ended has to go too.
    if (!frame || hub.isClosed || framesOfStranger > MAX_FRAMES_OF_STRANGERS) return link.close();
    if (frame.type === "login" && !connection) return signIn(frame);
    const session = connection && hub.tables.session.get(connection.sessionID);
    if (connection && (!session || session.expiresAt <= hub.now())) refuse("expired");
    else if (frame.type === "ping") {
      rest(frame.rests === true);
      link.send({ type: "pong", now: hub.now() });
    } else if (frame.type === "call" && connection) answer(frame, connection);
    else link.close();
  }

  /** One frame after another: a client that does not take its answers gets no more of them. */
  async function work(): Promise<void> {
    while (waiting.length > 0) {
      // All who are not signed in share one turn.
      await hub.turns.next(connection?.userID ?? "");
      const frame = waiting.shift();
      if (frame === undefined) break;
      try {
        await handle(frame);
      } catch (error) {
        // What fails for one connection must not end the server for all.
        logFailure(error);
        link.close();
      }
      await link.drained?.();
    }
    working = undefined;
  }

  return {
    receive(text) {
      if (isClosed) return undefined;
      waiting.push(text);
      working ??= work();
      return waiting.length < MAX_WAITING_FRAMES ? undefined : working;
    },
    closed() {
      isClosed = true;
      waiting.length = 0;
      clearTimeout(sessionEnd);
      clearTimeout(signInEnd);
      if (!connection) return;
      hub.connections.remove(connection);
      if (!connection.rests) noteLastSeen(hub, connection.userID);
      connection = undefined;
    },
  };
}

export function failure(error: unknown): { code: number; message: string } {
  if (error instanceof ServiceError) return { code: error.code, message: error.message };
  if (error instanceof HomeError) return { code: OpenImErrorCode.ArgsError, message: error.code };
  logFailure(error);
  return { code: 500, message: "ServerInternalError" };
}

function noteLastSeen(hub: Hub, userID: string): void {
  if (!hub.account(userID) || hub.connections.isInUse(userID) || hub.isClosed) return;
  hub.changeIfPossible(() => changeAccount(hub, userID, { lastSeenAt: hub.now() }));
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
      const service = openService(hub, {
        send(frame) {
          const text = JSON.stringify(frame);
          if (!isClosed) soon(() => handlers.onFrame(JSON.parse(text)));
        },
        close,
      });
      if (hub.switches.offline || hub.isClosed) close();
      else soon(handlers.onOpen);
      return {
        send(frame) {
          const text = JSON.stringify(frame);
          soon(() => void service.receive(text));
        },
        close,
      };
    },
  };
}
