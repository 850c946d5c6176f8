import { useRef, useState } from "react";
import { type AccountDevice, readDevicesThroughSession } from "../../../core/api/accountRecords";
import { CoreError, toldRefusal } from "../../../core/kernel/CoreError";
import { againWhenBack } from "../../../core/session/comingBack";
import { usePage } from "../../ui/lists/usePage";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";

const PAGE = 30;

/** The account's sign-ins page by page, and the ending of one: what became of it is found out, not guessed. */
export function useDeviceList(identity: string) {
  const { api, session, active } = useProduct();
  const action = useAction();
  /** The sign-in that was to end, without a sure answer. */
  const [unconfirmed, setUnconfirmed] = useState<string>();
  const [settled, setSettled] = useState<"active" | "ended">();

  // Of this run from the first page on: cursors that go round in a circle would be followed for ever.
  const followed = useRef(new Set<string>());
  const page = usePage<AccountDevice>(
    async (cursor) => {
      if (cursor === undefined) followed.current.clear();
      else followed.current.add(cursor);
      const devices = await api.listDevices({
        limit: PAGE,
        ...(cursor !== undefined && { cursor }),
      });
      if (devices.nextCursor !== undefined && followed.current.has(devices.nextCursor)) {
        throw new CoreError("INVALID_RESPONSE", "登录设备分页结果重复。");
      }
      return devices;
    },
    ({ id }) => id,
    identity,
    active,
  );

  const end = ({ id }: AccountDevice): void =>
    void action.run(
      async () => {
        setSettled(undefined);
        setUnconfirmed(id);
        try {
          return await againWhenBack(session, undefined, () => api.revokeDevice(id));
        } catch (failure) {
          // It may be gone by itself.
          if (toldRefusal(failure)) {
            setUnconfirmed(undefined);
            void page.refresh();
          }
          throw failure;
        }
      },
      () => {
        setUnconfirmed(undefined);
        void page.refresh();
        action.setNotice("已终止账号会话。");
      },
    );

  /** Reads the list anew, as far as the sign-in in doubt when there is one. */
  const confirm = (): Promise<void> =>
    action.runRead(async (signal) => {
      if (unconfirmed === undefined) {
        await page.refresh();
        return;
      }
      followed.current.clear();
      const read = await page.refreshWith(() =>
        readDevicesThroughSession(api, unconfirmed, PAGE, signal),
      );
      if (!read || signal.aborted) return;
      setSettled(read.items.some(({ id }) => id === unconfirmed) ? "active" : "ended");
      setUnconfirmed(undefined);
    });

  return { page, action, unconfirmed, settled, end, confirm };
}
