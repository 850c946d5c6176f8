import { isUuid } from "../../kernel/fields";

/** What a user's own QR code tells to another user of the same server. */
export interface ContactQr {
  readonly type: "velmar-contact";
  readonly version: 1;
  readonly instanceId: string;
  readonly server: string;
  readonly userId: string;
  readonly username: string;
}

export type ContactQrReading =
  | { readonly ok: true; readonly contact: ContactQr }
  | { readonly ok: false; readonly reason: "invalid" | "other-instance" };

const MAX_TEXT = 2048;
const MAX_SERVER = 1024;
const FIELD_COUNT = 6;

export function contactQrPayload(input: Omit<ContactQr, "type" | "version">): string {
  const { instanceId, server, userId, username, ...others } = input;
  // Further fields are written too, so that the reader refuses them.
  const text = JSON.stringify({
    type: "velmar-contact",
    version: 1,
    instanceId,
    server,
    userId,
    username,
    ...others,
  });
  if (!parseContactQr(text, instanceId).ok) throw new Error("二维码资料无效。");
  return text;
}

/** Reads a scanned text for a user who is signed in to the given instance. */
export function parseContactQr(text: string, instanceId: string): ContactQrReading {
  const contact = text.length > MAX_TEXT ? undefined : readContact(text);
  if (!contact) return { ok: false, reason: "invalid" };
  return contact.instanceId === instanceId
    ? { ok: true, contact }
    : { ok: false, reason: "other-instance" };
}

function readContact(text: string): ContactQr | undefined {
  const record = parseRecord(text);
  if (!record || Object.keys(record).length !== FIELD_COUNT) return undefined;
  const { type, version, instanceId, server, userId, username } = record;
  const isContact =
    type === "velmar-contact" &&
    version === 1 &&
    isUuid(instanceId) &&
    isUuid(userId) &&
    typeof username === "string" &&
    /^[A-Za-z0-9_]{3,32}$/.test(username) &&
    typeof server === "string" &&
    isWebOrigin(server);
  return isContact ? { type, version, instanceId, server, userId, username } : undefined;
}

function parseRecord(text: string): Readonly<Record<string, unknown>> | undefined {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === "object" && value !== null ? { ...value } : undefined;
  } catch {
    return undefined;
  }
}

/** True for an origin written as the URL parser writes it. */
function isWebOrigin(text: string): boolean {
  if (text.length > MAX_SERVER) return false;
  try {
    const url = new URL(text);
    return /^https?:$/.test(url.protocol) && url.origin === text;
  } catch {
    return false;
  }
}
