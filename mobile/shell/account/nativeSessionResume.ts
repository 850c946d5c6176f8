import { CoreError } from "../../../core/kernel/CoreError";
import {
  type ClientPlatform,
  type SessionResumeTicket,
  SessionResumeTicketSchema,
} from "../../../core/kernel/signInRecords";
import { SerialQueue } from "../../../lib/serialQueue";

/** Where the one ticket lies. */
export interface TicketStorage {
  get(): Promise<string | null>;
  set(text: string, platform: ClientPlatform): Promise<void>;
  remove(): Promise<void>;
}

export interface ResumeConsent {
  readonly keepSignedInForNotifications: boolean;
  readonly notificationRelay?: boolean;
  readonly backgroundOnline?: boolean;
}

export type SavedLogin =
  | { readonly kind: "active"; readonly ticket: SessionResumeTicket }
  | ({ readonly kind: "expired" } & SavedAccount);

/** Whose sign-in it is. */
export type SavedAccount = Pick<SessionResumeTicket, "serverOrigin" | "instanceId" | "userId">;

export type NativeSessionResume = ReturnType<typeof createNativeSessionResume>;

const MAX_LENGTH = 12_288;

/** The saved sign-in that the next launch restores. Its operations run one after another. */
export function createNativeSessionResume(storage: TicketStorage, now: () => number = Date.now) {
  const queue = new SerialQueue();
  // Raised by every clear at once, so that whatever was asked before ends without effect.
  let generation = 0;
  /** As it was left here: any other text comes from another window. Unknown until it was read once. */
  let known: string | null | undefined;

  async function remove(): Promise<void> {
    // Only what can be read afterwards counts.
    await storage.remove().catch(() => undefined);
    if ((await storage.get()) !== null) {
      throw new CoreError("CLEANUP_FAILED", "会话清理失败，请重试退出。");
    }
  }

  function read(platform: ClientPlatform, atLaunch: boolean): Promise<SavedLogin | undefined> {
    const asked = generation;
    return queue.run(async () => {
      const text = await storage.get();
      if (atLaunch) known = text;
      if (asked !== generation || text === null) return undefined;
      const record = parseJson(text);
      if (record === undefined) {
        await remove();
        throw new CoreError("AUTH_REQUIRED", "保存的登录状态无法读取，请重新登录。");
      }
      const { data: ticket } = SessionResumeTicketSchema.safeParse(record);
      if (ticket?.platform !== platform) {
        await remove();
        return undefined;
      }
      if (ticket.expiresAt <= now()) {
        await remove();
        const { serverOrigin, instanceId, userId } = ticket;
        return { kind: "expired", serverOrigin, instanceId, userId };
      }
      if (atLaunch && platform === "ios") {
        // Lets background work read it from the first unlock on; a refusal only delays that.
        await storage.set(text, platform).catch(() => undefined);
        if (asked !== generation) return undefined;
      }
      return { kind: "active", ticket };
    });
  }

  async function write(ticket: SessionResumeTicket): Promise<void> {
    const text = JSON.stringify(ticket);
    try {
      await storage.set(text, ticket.platform);
    } catch (failure) {
      if ((await storage.get()) !== text) throw failure;
    }
  }

  return {
    readForLaunch: (platform: ClientPlatform) => read(platform, true),

    async read(platform: ClientPlatform): Promise<SessionResumeTicket | undefined> {
      const saved = await read(platform, false);
      return saved?.kind === "active" ? saved.ticket : undefined;
    },

    async save(candidate: SessionResumeTicket, consent?: ResumeConsent): Promise<void> {
      const { data: ticket } = SessionResumeTicketSchema.safeParse(candidate);
      if (!ticket || ticket.platform === "web" || ticket.expiresAt <= now()) {
        throw new CoreError("AUTH_REQUIRED", "没有可保存的有效移动登录。");
      }
      if (ticket.platform === "android" && !allowsKeeping(consent)) {
        throw new CoreError("AUTH_REQUIRED", "尚未同意保持此设备登录用于通知。");
      }
      const asked = generation;
      const cancelled = () => new CoreError("STALE_SESSION", "保存登录的操作已取消。");
      await queue.run(async () => {
        if (asked !== generation) throw cancelled();
        await write(ticket);
        known = JSON.stringify(ticket);
        if (asked === generation) return;
        await remove();
        throw cancelled();
      });
    },

    /** Another window's stays, unless it is of the given account. */
    clear(account?: SavedAccount): Promise<void> {
      generation += 1;
      return queue.run(async () => {
        const text = await storage.get();
        if (text === null) return;
        const isOwn = known === undefined || text === known;
        if (isOwn || (account && isOfAccount(text, account))) await remove();
      });
    },

    /** Another window uses what was read here: it is for that one to clear. */
    leaveToOthers(): void {
      known = null;
    },
  };
}

function allowsKeeping(consent: ResumeConsent | undefined): boolean {
  return (
    consent?.keepSignedInForNotifications === true &&
    (consent.notificationRelay === true || consent.backgroundOnline === true)
  );
}

function isOfAccount(text: string, account: SavedAccount): boolean {
  const { data: ticket } = SessionResumeTicketSchema.safeParse(parseJson(text));
  return ticket !== undefined && isSameAccount(ticket, account);
}

export function isSameAccount(one: SavedAccount, other: SavedAccount): boolean {
  return (
    one.serverOrigin === other.serverOrigin &&
    one.instanceId === other.instanceId &&
    one.userId === other.userId
  );
}

/** Undefined for a text that is too long or no JSON. */
function parseJson(text: string): unknown {
  if (text.length > MAX_LENGTH) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Decides what a failed restore does to the saved sign-in. */
export async function handleNativeSessionResumeFailure(
  error: unknown,
  isCurrent: () => boolean,
  clear: () => Promise<void>,
): Promise<"superseded" | "retained" | "cleared" | "cleanup-failed"> {
  if (!isCurrent()) return "superseded";
  if (!(error instanceof CoreError) || error.code !== "AUTH_REQUIRED") return "retained";
  const outcome = await clear().then(
    () => "cleared" as const,
    () => "cleanup-failed" as const,
  );
  return isCurrent() ? outcome : "superseded";
}
