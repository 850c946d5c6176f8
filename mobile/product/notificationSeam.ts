import { CoreError } from "../../core/index";
import type { ProductContextValue } from "../ui/contracts";

/** This build shows no notifications and keeps no connection while it is in the background. */
export const backgroundOnline: ProductContextValue["backgroundOnline"] = {
  available: false,
  enabled: false,
  setEnabled: () =>
    Promise.reject(
      new CoreError("IM_NOT_READY", "请安装包含后台在线功能的新版本。（MOBILE-BG-05）"),
    ),
};
