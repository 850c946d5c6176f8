import { RelayEnvelopeSchema } from "../../../core/api/relayRecords";
import {
  type NotificationIdentity,
  parseRemoteMessageNotification,
} from "../../../core/notifications/identity";
import { jsonKey } from "../../../lib/jsonKey";
import type { PushedMessages } from "../messages/NativeReadNotificationCleanup";
import type { ListedNotification } from "../messages/notificationTarget";
import type { NotificationRelayAuthorization } from "../messages/relayAuthorization";

const WINDOW_MS = 60_000;
const MAX_LOOKUPS = 12;
const RETRY_MS = 15_000;
const MAX_KNOWN = 200;

/** Gives what looks up pushed notifications; each lookup asks the home server, which all authorizations share. */
export function createPushedMessages(
  now: () => number,
): (authorization: NotificationRelayAuthorization) => PushedMessages {
  const lookups = { until: 0, used: 0 };
  const mayLookUp = () => {
    if (now() >= lookups.until) Object.assign(lookups, { until: now() + WINDOW_MS, used: 0 });
    if (lookups.used >= MAX_LOOKUPS) return false;
    lookups.used += 1;
    return true;
  };
  let last: KnownMessages | undefined;
  return (authorization) => {
    if (last?.authorization !== authorization) {
      last = new KnownMessages(authorization, mayLookUp, now);
    }
    return last;
  };
}

class KnownMessages implements PushedMessages {
  readonly authorization: NotificationRelayAuthorization;
  readonly #mayLookUp: () => boolean;
  readonly #now: () => number;
  readonly #known = new Map<
    string,
    { readonly message: NotificationIdentity | undefined; readonly retryAfter: number }
  >();

  constructor(
    authorization: NotificationRelayAuthorization,
    mayLookUp: () => boolean,
    now: () => number,
  ) {
    this.authorization = authorization;
    this.#mayLookUp = mayLookUp;
    this.#now = now;
  }

  messageOf(
    { identifier, data, remote }: ListedNotification,
    isRead: (message: NotificationIdentity) => boolean,
    isCurrent: () => boolean,
  ): Promise<NotificationIdentity | undefined> | undefined {
    const envelope = remote ? data : this.authorization.presentedFcmEnvelope?.(identifier);
    if (!remote && !envelope) return undefined;
    return this.#lookUp(envelope, remote ? undefined : "presented-read", isRead, isCurrent);
  }

  async #lookUp(
    given: unknown,
    mode: "presented-read" | undefined,
    isRead: (message: NotificationIdentity) => boolean,
    isCurrent: () => boolean,
  ): Promise<NotificationIdentity | undefined> {
    const envelope = RelayEnvelopeSchema.safeParse(given).data;
    if (!envelope) return undefined;
    const key = jsonKey(envelope.bindingId, envelope.revision, envelope.eventId);
    const known = this.#known.get(key);
    if (known && known.retryAfter > this.#now()) return undefined;
    // Asked again only before it is taken down: the home server may know better by now.
    if (known?.message && !isRead(known.message)) return undefined;
    if (!this.#mayLookUp()) return undefined;
    const answer = await this.authorization.authorize(envelope, mode).catch(() => undefined);
    if (!isCurrent()) return undefined;
    const message = parseRemoteMessageNotification(answer);
    this.#remember(key, message);
    return message;
  }

  #remember(key: string, message: NotificationIdentity | undefined): void {
    this.#known.delete(key);
    this.#known.set(key, { message, retryAfter: message ? 0 : this.#now() + RETRY_MS });
    const [oldest] = this.#known.keys();
    if (this.#known.size > MAX_KNOWN && oldest !== undefined) this.#known.delete(oldest);
  }
}
