import { createApiClient } from "../../core/api/apiClient";
import type { ApiClient, ApiClientOptions } from "../../core/api/contract";
import type { ApiFetch } from "../../core/api/http";
import { apiFetch } from "../../platform/apiFetch";
import { uploadNativeMedia } from "./device/uploadNativeMedia";

/** What the first screen does without: the server's calls, the sign-in form, chat sessions. */

export { clearAbandonedPreviews, clearChatPreviewFiles } from "../chat/media/privateFiles";
export { clearNotificationsOf } from "../notifications/messages/systemNotifications";
export { createSession, forgetUnsent, nativeImClient } from "../product/accountDevice";
export { SignInForm } from "./SignInForm";

export const createApi = (options: ApiClientOptions): ApiClient =>
  createApiClient({
    ...options,
    // The app's own name for itself: a sign-in kept on the device belongs to it.
    platform: "android",
    fetch: apiFetch as ApiFetch,
    uploadTransport: uploadNativeMedia,
  });

/** Only builds and devices that have a notification relay need it. */
export const loadRelayDevice = () => import("../notifications/relay/relayDevice");
