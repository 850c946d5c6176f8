import { CoreError } from "../../core/kernel/CoreError";
import { withDeadline } from "../../core/kernel/deadline";
import { LazyPart } from "../../lib/LazyPart";
import "../../platform/partsAgain";

/** All that is needed once a server is chosen. A browser fetches it while the person looks at the first screen. */
export const accountPart = new LazyPart(() => import("./accountEntry"));

const WAIT_MS = 15_000;

/** Fails while the server that the page came from does not answer. */
export const loadAccountPart = () =>
  withDeadline(() => accountPart.load(), {
    timeoutMs: WAIT_MS,
    timedOut: () => new CoreError("NETWORK_ERROR", "无法连接服务器，请检查地址和网络。"),
  });
