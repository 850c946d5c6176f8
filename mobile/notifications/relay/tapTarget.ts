import type { ApiClient } from "../../../core/api/contract";
import {
  locatorSchema,
  type RelayEnvelope,
  type RelayLocator,
} from "../../../core/api/relayRecords";
import { canBrowseCachedHistory } from "../../../core/session/chat/cachedHistory";
import type { SessionPhase } from "../../../core/session/state/SessionSnapshot";
import { jsonKey } from "../../../lib/jsonKey";
import { DEFAULT_TAP } from "../../../platform/notificationsDoor";
import {
  isRecord,
  type NativeNotificationTarget,
  parseNativeNotificationTarget,
} from "../messages/notificationTarget";
import { envelopeOf } from "./remoteNotificationBridge";

/** Whether the home server can be asked now; with `cached`, whether a chat could be shown at all. */
export function canResolveNotificationLogin(
  phase: SessionPhase | undefined,
  cached: boolean,
): boolean {
  if (phase === undefined) return false;
  if (phase === "ready" || phase === "auth-expired") return true;
  const isOpening = phase === "logging-in" || phase === "connecting";
  return cached && (isOpening || canBrowseCachedHistory(phase));
}

/** What a relay has sent with the notification that was tapped. */
export function notificationLoginTarget(response: unknown): RelayEnvelope | undefined {
  if (!isRecord(response) || response["actionIdentifier"] !== DEFAULT_TAP) return undefined;
  return envelopeOf(response["notification"]);
}

export function tapKey({ bindingId, revision, eventId }: RelayEnvelope): string {
  return `${bindingId}:${revision}:${eventId}`;
}

/** Asks the home server what an event stands for. */
export async function resolveNotificationLoginTarget(
  api: Pick<ApiClient, "captureNotificationRelaySession">,
  { bindingId, revision, eventId }: RelayEnvelope,
  signal: AbortSignal,
): Promise<RelayLocator> {
  const port = api.captureNotificationRelaySession();
  return locatorSchema.parse(await port.post("recover", { bindingId, revision, eventId }, signal));
}

export const NOT_FOLLOWED = "这条通知已失效或聊天不可访问，请在聊天列表中查看。（MOBILE-PUSH-04）";

export interface IosLocalTap extends NativeNotificationTarget {
  readonly identifier: string;
  readonly ownerId: string;
}

/** On iPhones a tap on one of the app's own notifications comes the same way. */
export function iosLocalTapTarget(response: unknown): IosLocalTap | undefined {
  if (!isRecord(response) || response["actionIdentifier"] !== DEFAULT_TAP) return undefined;
  const { notification } = response;
  const request = isRecord(notification) ? notification["request"] : undefined;
  if (!isRecord(request)) return undefined;
  const { identifier, trigger, content } = request;
  const isOwn = typeof identifier === "string" && /^pelio-local-[0-9a-f]{64}$/.test(identifier);
  const isLocal = !trigger || (isRecord(trigger) && trigger["type"] === "unknown");
  if (!isOwn || !isLocal || !isRecord(content)) return undefined;
  const target = parseNativeNotificationTarget(content["data"]);
  return target?.ownerId === undefined
    ? undefined
    : { identifier, ...target, ownerId: target.ownerId };
}

export async function iosLocalTapIdentifier(
  text: string,
  target: Omit<IosLocalTap, "identifier">,
  digest: (text: string) => Promise<string>,
): Promise<string> {
  const { scopeKey, generation, ownerId, conversationId, clientMsgId } = target;
  const name = "pelio-local-tap-v1";
  const key = jsonKey(name, scopeKey, generation, ownerId, conversationId, clientMsgId, text);
  return `pelio-local-${await digest(key)}`;
}
