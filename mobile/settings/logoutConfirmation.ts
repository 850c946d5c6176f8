export interface LogoutConfirmation {
  /** To the second question; false when something has changed since the first. */
  readonly advance: () => boolean;
  readonly cancel: () => void;
  /** Logs out, once, if both questions were answered and nothing has changed. */
  readonly confirm: () => void;
}

/** One request to log out, from the tap to the answer of the second question. */
export function createLogoutConfirmation(
  isStillCurrent: () => boolean,
  logout: () => void,
): LogoutConfirmation {
  let state: "first" | "second" | "done" | "cancelled" = "first";
  return {
    advance() {
      if (state !== "first" || !isStillCurrent()) return false;
      state = "second";
      return true;
    },
    cancel() {
      if (state !== "done") state = "cancelled";
    },
    confirm() {
      if (state !== "second" || !isStillCurrent()) return;
      state = "done";
      logout();
    },
  };
}
