import { useEffect, useState } from "react";
import { appState } from "../../platform/appState";
import { onDeviceEvent } from "../../platform/deviceEvents";
import { digest } from "../../platform/digest";
import type { BackgroundOnline } from "../ui/page/contracts";
import { useStore } from "../ui/page/useStore";
import {
  BackgroundOnlineControl,
  type BackgroundOnlineDevice,
  type BackgroundOnlineInput,
} from "./background/BackgroundOnlineControl";
import { backgroundOnlineModule, NETWORK_EVENT } from "./device/backgroundOnlineModule";
import {
  refreshNotificationPermission,
  requestNotificationPermission,
} from "./device/notificationDevice";
import { notificationPermissionAllowsDelivery } from "./device/permissionRecord";
import { backgroundOnlyNotifications } from "./notificationBuild";

const device: BackgroundOnlineDevice = {
  module: backgroundOnlineModule,
  onNetworkEvent: (listener) => onDeviceEvent(NETWORK_EVENT, listener),
  appState,
  async isDeliveryAllowed(signal) {
    const permission = await refreshNotificationPermission(signal);
    const mayAsk = backgroundOnlyNotifications && appState.isActive();
    const isOpen = mayAsk && permission.status === "not-requested";
    return notificationPermissionAllowsDelivery(
      isOpen ? await requestNotificationPermission(signal) : permission,
    );
  },
  backgroundOnly: backgroundOnlyNotifications,
  randomUuid: digest.randomUuid,
};

/** Keeps the account's connection, and tells the pages whether the device helps with it. */
export function useBackgroundOnline(input: BackgroundOnlineInput): BackgroundOnline {
  const [control] = useState(() => new BackgroundOnlineControl(device));
  useEffect(() => {
    control.update(input);
  });
  useEffect(() => () => control.stop(), [control]);
  return useStore(control);
}
