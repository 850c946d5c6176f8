/** The system's permission to show notifications, in one form for every system. */
export interface NativeNotificationPermission {
  readonly status:
    | "granted"
    | "denied"
    | "blocked"
    | "not-requested"
    | "provisional"
    | "ephemeral"
    | "unavailable";
  /** The system will still ask the person. */
  readonly canAskAgain: boolean;
  /** What is allowed in detail, where the system tells it. */
  readonly alertsEnabled?: boolean;
  readonly soundEnabled?: boolean;
  readonly badgesEnabled?: boolean;
}

/** Stands for every answer that can't be read. */
export const UNAVAILABLE_PERMISSION: NativeNotificationPermission = {
  status: "unavailable",
  canAskAgain: false,
};

export function notificationPermissionAllowsDelivery({
  status,
}: NativeNotificationPermission): boolean {
  return status === "granted" || status === "provisional" || status === "ephemeral";
}

/** What the person can do next about the permission. */
export function notificationPermissionAction(
  permission: NativeNotificationPermission | undefined,
): "check" | "request" | "settings" {
  if (!permission || permission.status === "unavailable") return "check";
  const { status, canAskAgain } = permission;
  const isOpen = status === "not-requested" || status === "denied";
  return isOpen || (status === "provisional" && canAskAgain) ? "request" : "settings";
}

export function normalizeNativeNotificationPermission(
  answer: unknown,
  platform: "android" | "ios",
): NativeNotificationPermission {
  if (!isRecord(answer)) return UNAVAILABLE_PERMISSION;
  const { status, granted, canAskAgain, ios } = answer;
  const isKnown = status === "granted" || status === "denied" || status === "undetermined";
  if (!isKnown || typeof granted !== "boolean" || typeof canAskAgain !== "boolean") {
    return UNAVAILABLE_PERMISSION;
  }
  if (platform === "ios")
    return isRecord(ios) ? iosPermission(ios, canAskAgain) : UNAVAILABLE_PERMISSION;
  if (platform !== "android") return UNAVAILABLE_PERMISSION;

  if (status === "granted") return granted ? { status, canAskAgain } : UNAVAILABLE_PERMISSION;
  // A permission that is granted and yet denied was taken back in the settings.
  if (!canAskAgain || (status === "denied" && granted)) return BLOCKED;
  return { status: status === "denied" ? "denied" : "not-requested", canAskAgain };
}

const BLOCKED: NativeNotificationPermission = { status: "blocked", canAskAgain: false };

/** The numbers by which iOS tells the state of the permission. */
const IOS_STATUSES = ["not-requested", "blocked", "granted", "provisional", "ephemeral"] as const;

function iosPermission(
  ios: Readonly<Record<string, unknown>>,
  canAskAgain: boolean,
): NativeNotificationPermission {
  const status = typeof ios["status"] === "number" ? IOS_STATUSES[ios["status"]] : undefined;
  if (!status) return UNAVAILABLE_PERMISSION;
  const { allowsAlert, allowsSound, allowsBadge } = ios;
  const details = {
    ...(typeof allowsAlert === "boolean" && { alertsEnabled: allowsAlert }),
    ...(typeof allowsSound === "boolean" && { soundEnabled: allowsSound }),
    ...(typeof allowsBadge === "boolean" && { badgesEnabled: allowsBadge }),
  };
  const isOver = status === "blocked" || (status === "not-requested" && !canAskAgain);
  return isOver ? { ...BLOCKED, ...details } : { status, canAskAgain, ...details };
}

function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}
