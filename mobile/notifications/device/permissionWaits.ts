export function notificationPermissionAbortError(): Error {
  const error = new Error("Notification permission operation cancelled");
  error.name = "AbortError";
  return error;
}

export function checkNotificationPermissionSignal(signal?: AbortSignal): void {
  if (signal?.aborted) throw notificationPermissionAbortError();
}

/** Ends the waiting when the signal aborts, not the operation that is waited for. */
export function waitForNotificationPermission<Result>(
  operation: Promise<Result>,
  signal?: AbortSignal,
): Promise<Result> {
  if (!signal) return operation;
  return new Promise((resolve, reject) => {
    const cancel = () => reject(notificationPermissionAbortError());
    // Settling twice does nothing, and the failure of an operation that nobody waits for is nobody's.
    void operation.then(resolve, reject).then(() => signal.removeEventListener("abort", cancel));
    if (signal.aborted) cancel();
    else signal.addEventListener("abort", cancel, { once: true });
  });
}
