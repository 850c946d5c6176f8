import { useCallback, useEffect, useLayoutEffect, useState } from "react";
import { appState } from "../../../platform/appState";
import { systemSettings } from "../../../platform/systemSettings";
import { useStore } from "../../ui/page/useStore";
import { NativeNotificationPermissionSession } from "./NativeNotificationPermissionSession";
import { refreshNotificationPermission, requestNotificationPermission } from "./notificationDevice";
import { notificationPermissionAllowsDelivery } from "./permissionRecord";

/** The permission as a screen shows it, read whenever the person comes back to it. */
export function useNativeNotificationPermission(identity: string, enabled: boolean) {
  const [session] = useState(
    () =>
      new NativeNotificationPermissionSession({
        read: refreshNotificationPermission,
        request: requestNotificationPermission,
        settings: systemSettings.openApp,
      }),
  );
  // Before the frame is shown: it must not carry the permission of another account.
  useLayoutEffect(() => {
    session.sync(identity, enabled);
  }, [session, identity, enabled]);
  useEffect(() => {
    session.attach();
    void session.refresh();
    const unsubscribe = appState.subscribe((active) => {
      if (active) session.returnedToForeground();
    });
    return () => {
      unsubscribe();
      session.detach();
    };
    // A new identity is a new beginning.
  }, [session, identity, enabled]);

  const { refresh, openSettings } = session;
  const request = useCallback(() => session.request(), [session]);
  /** Asks where the system still can, and tells whether notifications may be shown. */
  const ensureAllowed = useCallback(
    async (signal: AbortSignal): Promise<boolean> => {
      const permission = await session.request(signal);
      return (
        permission !== undefined &&
        !signal.aborted &&
        notificationPermissionAllowsDelivery(permission)
      );
    },
    [session],
  );
  return { ...useStore(session), refresh, request, openSettings, ensureAllowed };
}
