import { randomUUID } from "node:crypto";
import type { Hub } from "../Hub";
import type { SessionRow, Stored } from "../store/records";

const DAY_MS = 86_400_000;
/** The phone in a pocket hears of messages as long as it lasts. */
const PHONE_LIFE_MS = 3650 * DAY_MS;
/** A browser that is closed as a whole leaves its sign-in behind. */
const BROWSER_LIFE_MS = 30 * DAY_MS;
/** Of one account: far more than a person has devices. */
const MAX_SESSIONS = 1000;

/** A token is the session's id and the server's signature over it. */
export function accessToken(hub: Hub, session: SessionRow): string {
  return `${session.id}.${hub.signer.sign("access", session.id)}`;
}

export function imToken(hub: Hub, session: SessionRow): string {
  return `${session.id}.${hub.signer.sign("im", session.id)}`;
}

export function sessionOfAccessToken(hub: Hub, token: string): Stored<SessionRow> | undefined {
  return sessionOf(hub, "access", token);
}

export function sessionOfImToken(hub: Hub, token: string): Stored<SessionRow> | undefined {
  return sessionOf(hub, "im", token);
}

function sessionOf(hub: Hub, purpose: string, token: string): Stored<SessionRow> | undefined {
  const [id = "", signature = ""] = token.split(".");
  return hub.signer.verify(signature, purpose, id) ? hub.tables.session.get(id) : undefined;
}

export function openSession(
  hub: Hub,
  userID: string,
  platform: SessionRow["platform"],
  isBrowser = false,
): SessionRow {
  const createdAt = hub.now();
  const session: SessionRow = {
    id: randomUUID(),
    userID,
    platform,
    ...(isBrowser && { isBrowser }),
    createdAt,
    expiresAt: createdAt + (isBrowser ? BROWSER_LIFE_MS : PHONE_LIFE_MS),
  };
  hub.store.put("session", session.id, "", session);
  // The oldest stand first.
  const all = hub.tables.session.marked(userID);
  for (const earlier of all.slice(0, -MAX_SESSIONS)) revokeSession(hub, earlier);
  return session;
}

/** That of a phone once lasted for a year. */
export function prolongSession(hub: Hub, session: SessionRow): SessionRow {
  const expiresAt = session.createdAt + PHONE_LIFE_MS;
  if (session.isBrowser || session.expiresAt >= expiresAt) return session;
  // On a full disk the old one stays, and people read on. It is tried again when the phone comes back the next time.
  hub.changeIfPossible(() => hub.store.put("session", session.id, "", { ...session, expiresAt }));
  hub.saveIfPossible();
  return hub.tables.session.get(session.id) ?? session;
}

export function sessionsOf(hub: Hub, userID: string): Stored<SessionRow>[] {
  return hub.tables.session
    .marked(userID)
    .filter(({ expiresAt }) => expiresAt > hub.now())
    .sort((a, b) => b.order - a.order);
}

/** The device is told once that is saved, and its connections end. */
export function revokeSession(
  hub: Hub,
  session: SessionRow,
  reason: "kicked" | "expired" = "kicked",
): void {
  hub.store.drop("session", session.id);
  hub.connections.end(session.userID, session.id, reason);
}
