import { useEffect } from "react";
import type { Store } from "../../lib/subscribable";
import { useStore } from "../ui/page/useStore";
import type {
  NotificationTaps,
  NotificationTapsInput,
  NotificationTapView,
} from "./relay/NotificationTaps";

export type NotificationLogin = NotificationTapView;

const NO_TAP: NotificationLogin = { pending: false };
const noTaps: Store<NotificationLogin> = {
  getSnapshot: () => NO_TAP,
  subscribe: () => () => undefined,
};

/** Only notifications of a relay can be tapped before their account is signed in; most builds have none. */
export function useNotificationLogin(
  taps?: NotificationTaps,
  input?: NotificationTapsInput,
): NotificationLogin {
  useEffect(() => {
    if (input) taps?.update(input);
  });
  useEffect(() => {
    return () => taps?.stop();
  }, [taps]);
  return useStore(taps ?? noTaps);
}
