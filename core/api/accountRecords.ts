import { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { boundedText, countNumber, hexDigest, positiveNumber, uuid } from "../kernel/fields";
import { type AccountLanguage, accountLanguages } from "../kernel/languages";
import {
  ClientPlatformSchema,
  NewDisplayNameSchema,
  PasswordSchema,
  UsernameSchema,
  UserSchema,
} from "../kernel/signInRecords";

export const MAX_AVATAR_BYTES = 5_242_880;

export const AccountLanguageSchema = z.enum(
  accountLanguages as [AccountLanguage, ...AccountLanguage[]],
);

export const LanguagePreferenceSchema = z.union([z.literal("system"), AccountLanguageSchema]);

export const AccountPreferencesSchema = z
  .object({
    language: LanguagePreferenceSchema,
    notifications: z
      .object({ enabled: z.boolean(), sound: z.boolean(), preview: z.boolean() })
      .strict(),
    /** An absent `sharePresence` counts as true. */
    privacy: z
      .object({ discoverable: z.boolean(), sharePresence: z.boolean().optional() })
      .strict(),
  })
  .strict();
export type AccountPreferences = z.infer<typeof AccountPreferencesSchema>;

export const DEFAULT_ACCOUNT_PREFERENCES: AccountPreferences = {
  language: "system",
  notifications: { enabled: true, sound: true, preview: false },
  privacy: { discoverable: true },
};

export const AccountPreferenceChangeSchema = z.discriminatedUnion("section", [
  z
    .object({
      section: z.literal("notifications"),
      key: z.enum(["enabled", "sound", "preview"]),
      value: z.boolean(),
    })
    .strict(),
  z
    .object({
      section: z.literal("privacy"),
      key: z.enum(["discoverable", "sharePresence"]),
      value: z.boolean(),
    })
    .strict(),
  z.object({ section: z.literal("language"), value: LanguagePreferenceSchema }).strict(),
]);
export type AccountPreferenceChange = z.infer<typeof AccountPreferenceChangeSchema>;

export function applyAccountPreference(
  preferences: AccountPreferences,
  change: AccountPreferenceChange,
): AccountPreferences {
  if (change.section === "language") return { ...preferences, language: change.value };
  return {
    ...preferences,
    [change.section]: { ...preferences[change.section], [change.key]: change.value },
  };
}

export const ProfileInputSchema = z
  .object({ username: UsernameSchema, displayName: NewDisplayNameSchema })
  .strict();
export type ProfileInput = z.infer<typeof ProfileInputSchema>;

export const AccountProfileSchema = z
  .object({
    user: UserSchema,
    /** A change that the server accepted and has not finished applying. */
    pending: ProfileInputSchema.optional(),
  })
  .strict();
export type AccountProfile = z.infer<typeof AccountProfileSchema>;

export const AvatarInputSchema = z
  .object({
    contentBase64: boundedText(4, Math.ceil(MAX_AVATAR_BYTES / 3) * 4)
      .regex(/^[A-Za-z0-9+/]+={0,2}$/)
      .refine((text) => text.length % 4 === 0, { message: "Invalid base64 length" }),
  })
  .strict();
export type AvatarInput = z.infer<typeof AvatarInputSchema>;

export const AccountAvatarSchema = z
  .object({
    version: hexDigest,
    mimeType: z.literal("image/jpeg"),
    contentBase64: boundedText(4, 524_288),
  })
  .strict();
export type AccountAvatar = z.infer<typeof AccountAvatarSchema>;

export const AccountDeviceSchema = z
  .object({
    id: uuid,
    platform: ClientPlatformSchema,
    createdAtMs: countNumber,
    expiresAtMs: positiveNumber,
    current: z.boolean(),
  })
  .strict();
export type AccountDevice = z.infer<typeof AccountDeviceSchema>;

export const AccountDevicePageSchema = z
  .object({
    items: z.array(AccountDeviceSchema).max(100),
    nextCursor: z.string().max(256).optional(),
  })
  .strict();
export type AccountDevicePage = z.infer<typeof AccountDevicePageSchema>;

/** Ending a session leaves the messaging credentials it already holds valid until they expire. */
export const RevokeDeviceResultSchema = z
  .object({ revoked: z.literal(true), imTokenRevoked: z.literal(false) })
  .strict();
export type RevokeDeviceResult = z.infer<typeof RevokeDeviceResultSchema>;

export const ChangePasswordInputSchema = z
  .object({ currentPassword: PasswordSchema, newPassword: PasswordSchema })
  .strict()
  .refine((input) => input.currentPassword !== input.newPassword, {
    message: "New password must differ",
  });
export type ChangePasswordInput = z.infer<typeof ChangePasswordInputSchema>;

export const ChangePasswordResultSchema = z
  .object({
    changed: z.literal(true),
    revokedOtherSessions: z.literal(true),
    imTokenRevoked: z.literal(false),
  })
  .strict();
export type ChangePasswordResult = z.infer<typeof ChangePasswordResultSchema>;

export interface DeviceListReader {
  listDevices(
    input: { readonly limit: number; readonly cursor?: string },
    signal?: AbortSignal,
  ): Promise<AccountDevicePage>;
}

export interface DevicesThroughSession {
  readonly items: AccountDevice[];
  readonly nextCursor: string | undefined;
  readonly firstPage: AccountDevicePage;
}

/** Reads the devices page by page until the session has been seen or no page is left. */
export async function readDevicesThroughSession(
  api: DeviceListReader,
  sessionId: string,
  limit: number,
  signal?: AbortSignal,
): Promise<DevicesThroughSession> {
  const items = new Map<string, AccountDevice>();
  const cursors = new Set<string>();
  const firstPage = await api.listDevices({ limit }, signal);
  for (let page = firstPage; ; ) {
    for (const item of page.items) items.set(item.id, item);
    const cursor = page.nextCursor;
    if (cursor !== undefined && cursors.has(cursor)) {
      throw new CoreError("INVALID_RESPONSE", "登录设备分页结果重复。");
    }
    if (cursor === undefined || items.has(sessionId)) {
      return { items: [...items.values()], nextCursor: cursor, firstPage };
    }
    cursors.add(cursor);
    page = await api.listDevices({ limit, cursor }, signal);
  }
}
