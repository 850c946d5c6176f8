import { CoreError } from "../../kernel/CoreError";
import type { MessageWindow } from "../../session/state/ImClient";
import type { MessagePin, PinMessageReference } from "../pinRecords";

export interface PinnedChatState {
  /** In the server's order. */
  readonly pins: readonly MessagePin[];
  readonly canManageShared: boolean;
  readonly busy: boolean;
  /** Rises whenever the view is to scroll to the focus, or back to the live history. */
  readonly focusRevision: number;
  /** The messages around a pinned one; absent while the live history shows. */
  readonly window?: MessageWindow | undefined;
  /** The client message id to scroll to and highlight. */
  readonly focusId?: string | undefined;
  /** The pin that the pins bar offers next. */
  readonly selectedId?: string | undefined;
  readonly error?: unknown;
  readonly refreshError?: unknown;
  readonly historyError?: unknown;
  readonly failedDirection?: "older" | "newer" | undefined;
}

/** What is left of the state when the pins may not be read any more. */
export const NOTHING_READABLE = {
  pins: [],
  canManageShared: false,
  window: undefined,
  focusId: undefined,
  selectedId: undefined,
};

export function isSameReference(a: Partial<PinMessageReference>, b: PinMessageReference): boolean {
  return (
    a.clientMsgId === b.clientMsgId && a.serverMsgId === b.serverMsgId && a.sequence === b.sequence
  );
}

export function unreachable(): Error {
  return new Error("原消息已删除、撤回或不可访问。");
}

export function hasLostAccess(failure: unknown): boolean {
  if (!(failure instanceof CoreError)) return false;
  const { code, status } = failure;
  if (code === "AUTH_REQUIRED" || code === "STALE_SESSION") return true;
  return code === "HTTP_ERROR" && (status === 401 || status === 403 || status === 404);
}

/** The window without the messages of pins that can no longer be shown. */
export function readableWindow(window: MessageWindow, pins: readonly MessagePin[]): MessageWindow {
  const hidden = new Set(pins.filter((pin) => !pin.available).map((pin) => pin.clientMsgId));
  const items = window.items.filter((message) => !hidden.has(message.clientMsgId));
  return items.length === window.items.length ? window : { ...window, items };
}
