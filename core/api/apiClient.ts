import { ApiCore } from "./ApiCore";
import { accountOperations } from "./account";
import { captureOperations } from "./captures";
import type { ApiClient, ApiClientOptions } from "./contract";
import { mediaOperations } from "./media";
import { pushDeviceOperations } from "./pushDevices";
import { safetyOperations } from "./safety";
import { registerClient } from "./sessionRevocation";
import { signInOperations } from "./signIn";
import { socialOperations } from "./social";

/** A client of one home server. It asks nothing by itself and holds at most one sign-in. */
export function createApiClient(options: ApiClientOptions): ApiClient {
  const core = new ApiCore(options);
  const pushDevices = pushDeviceOperations(core);
  const client: ApiClient = {
    safety: safetyOperations(core),
    serverOrigin: core.serverOrigin,
    get supportsNicknameLogin() {
      return core.nicknameLogin;
    },
    ...signInOperations(core),
    ...captureOperations(core, pushDevices),
    ...accountOperations(core),
    ...pushDevices,
    ...socialOperations(core),
    ...mediaOperations(core),
  };
  registerClient(client, core);
  return client;
}
