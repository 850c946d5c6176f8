import { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { areDistinct, boundedText, uuid } from "../kernel/fields";
import { type User, UserSchema } from "../kernel/signInRecords";
import { ContactUserIdSchema } from "../social/contacts/contacts";
import type { ApiCore, SignInSession } from "./ApiCore";
import {
  AccountAvatarSchema,
  AccountDevicePageSchema,
  AccountPreferenceChangeSchema,
  AccountPreferencesSchema,
  AccountProfileSchema,
  AvatarInputSchema,
  ChangePasswordInputSchema,
  ChangePasswordResultSchema,
  ProfileInputSchema,
  RevokeDeviceResultSchema,
} from "./accountRecords";
import type { AccountOperations } from "./contract";
import { pageInput, pageQuery } from "./paging";
import { WebPushPublicKeySchema, WebPushSubscriptionSchema } from "./presenceRecords";
import { isMissingRoute } from "./serverFailures";
import { request, type SessionCall, sessionRequest } from "./transport";

const STALE_ACCOUNT = "会话已切换，已丢弃账号操作结果。";
const STALE = "会话已切换。";

const DevicePageInputSchema = pageInput(boundedText(1, 100));
const BrowserPushKeySchema = z.object({ publicKey: WebPushPublicKeySchema });
const RegisteredSchema = z.object({ registered: z.literal(true) });

export function accountOperations(core: ApiCore): AccountOperations {
  const ask = <Schema extends z.ZodTypeAny>(
    build: () => SessionCall<Schema>,
    check?: (result: z.infer<Schema>, session: SignInSession) => void,
  ) => sessionRequest(core, STALE_ACCOUNT, build, check);

  return {
    getAccountProfile: (signal) =>
      ask(
        () => ({
          method: "GET",
          path: "/v1/account/profile",
          schema: AccountProfileSchema,
          signal,
        }),
        (profile, session) => assertOwnUser(profile.user, session),
      ),
    updateProfile: (input) =>
      ask(
        () => ({
          method: "POST",
          path: "/v1/account/profile",
          body: ProfileInputSchema.parse(input),
          schema: UserSchema,
        }),
        assertOwnUser,
      ),
    updateAvatar: (input, signal) =>
      ask(
        () => ({
          method: "POST",
          path: "/v1/account/avatar",
          body: AvatarInputSchema.parse(input),
          schema: UserSchema,
          signal,
          timeoutMs: core.pictureTimeoutMs(input),
        }),
        assertOwnUser,
      ),
    removeAvatar: (signal) =>
      ask(
        () => ({
          method: "POST",
          path: "/v1/account/avatar/remove",
          schema: UserSchema,
          signal,
        }),
        assertOwnUser,
      ),
    getAvatar: (userId, signal) =>
      ask(() => ({
        method: "GET",
        path: `/v1/account/avatars/${encodeURIComponent(ContactUserIdSchema.parse(userId))}`,
        schema: AccountAvatarSchema,
        signal,
      })),

    getAccountPreferences: (signal) =>
      ask(() => ({
        method: "GET",
        path: "/v1/account/preferences",
        schema: AccountPreferencesSchema,
        signal,
      })),
    changeAccountPreference: async (change) => {
      try {
        return await ask(() => ({
          method: "POST",
          path: "/v1/account/preferences/change",
          body: AccountPreferenceChangeSchema.parse(change),
          schema: AccountPreferencesSchema,
        }));
      } catch (failure) {
        if (!(failure instanceof CoreError) || !isMissingRoute(failure)) throw failure;
        throw new CoreError(
          "INCOMPATIBLE_INSTANCE",
          "此服务器需要更新后才能单独保存这项设置。",
          failure,
        );
      }
    },
    updateAccountPreferences: (preferences) =>
      ask(() => ({
        method: "POST",
        path: "/v1/account/preferences",
        body: AccountPreferencesSchema.parse(preferences),
        schema: AccountPreferencesSchema,
      })),

    listDevices: (input, signal) =>
      ask(
        () => ({
          method: "GET",
          path: `/v1/account/sessions${pageQuery(DevicePageInputSchema.parse(input))}`,
          schema: AccountDevicePageSchema,
          signal,
        }),
        ({ items }) => {
          if (items.length > input.limit || !areDistinct(items, (device) => device.id)) {
            throw new CoreError("INVALID_RESPONSE", "服务器返回的设备分页不正确。");
          }
        },
      ),
    revokeDevice: (sessionId) =>
      ask(() => ({
        method: "POST",
        path: `/v1/account/sessions/${uuid.parse(sessionId)}/revoke`,
        schema: RevokeDeviceResultSchema,
      })),
    changePassword: (input, _signal, requestId) =>
      ask(() => {
        const query = requestId === undefined ? "" : `?requestId=${uuid.parse(requestId)}`;
        return {
          method: "POST",
          path: `/v1/account/password${query}`,
          body: ChangePasswordInputSchema.parse(input),
          schema: ChangePasswordResultSchema,
        };
      }),

    me: (signal) =>
      sessionRequest(
        core,
        STALE,
        () => ({ method: "GET", path: "/v1/auth/me", schema: UserSchema, signal }),
        assertOwnUser,
      ),
    logout: (signal) => logout(core, signal),

    getBrowserPushKey: (signal) =>
      sessionRequest(core, STALE, () => ({
        method: "POST",
        path: "/v1/web-push/key",
        body: {},
        schema: BrowserPushKeySchema,
        signal,
      })),
    subscribeBrowserPush: (subscription, signal) =>
      sessionRequest(core, STALE, () => ({
        method: "POST",
        path: "/v1/web-push/subscribe",
        body: WebPushSubscriptionSchema.parse(subscription),
        schema: RegisteredSchema,
        signal,
      })),
  };
}

function assertOwnUser(user: User, session: SignInSession): void {
  if (user.id !== session.userId || user.openImUserId !== session.openImUserId) {
    throw new CoreError("INVALID_RESPONSE", "服务器返回了不同账号。");
  }
}

async function logout(core: ApiCore, signal: AbortSignal | undefined): Promise<void> {
  const token = core.session?.accessToken;
  core.resetSession();
  if (token === undefined) return;
  const { generation } = core;
  await request(core, {
    method: "POST",
    path: "/v1/auth/logout",
    schema: z.undefined(),
    signal,
    token,
  });
  core.assertGeneration(generation, STALE);
}
