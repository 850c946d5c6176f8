import { z } from "zod";
import {
  boundedText,
  hexDigest,
  idText,
  newName,
  positiveNumber,
  trimmedText,
  uuid,
} from "./fields";

export const UsernameSchema = z
  .string()
  .regex(/^[A-Za-z0-9_]{3,32}$/)
  .toLowerCase();
export const PasswordSchema = boundedText(8, 128);
export const DisplayNameSchema = trimmedText(1, 64);
export const NewDisplayNameSchema = newName(64);

/** A username or, on servers with nickname login, a display name. Controls are looked for before trimming. */
export const LoginIdentifierSchema = z
  .string()
  .refine((text) => !hasControlCharacter(text))
  .pipe(DisplayNameSchema);

function hasControlCharacter(text: string): boolean {
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index);
    if (unit < 0x20 || unit === 0x7f) return true;
  }
  return false;
}

export const LoginInputSchema = z
  .object({ username: LoginIdentifierSchema, password: PasswordSchema })
  .strict();
export type LoginInput = z.infer<typeof LoginInputSchema>;

const policyRevision = positiveNumber.optional();

export const RegisterInputSchema = z
  .object({
    username: UsernameSchema,
    password: PasswordSchema,
    displayName: NewDisplayNameSchema,
    policyRevision,
  })
  .strict();
export type RegisterInput = z.infer<typeof RegisterInputSchema>;

/** For servers that assign the username. A retry sends the same `requestId`, so at most one account is made. */
export const GeneratedRegisterInputSchema = z
  .object({
    requestId: uuid,
    password: PasswordSchema,
    displayName: NewDisplayNameSchema,
    policyRevision,
  })
  .strict();
export type GeneratedRegisterInput = z.infer<typeof GeneratedRegisterInputSchema>;

export const UserSchema = z
  .object({
    id: idText,
    username: UsernameSchema,
    displayName: DisplayNameSchema,
    openImUserId: idText,
    /** Changes with the picture; absent when the account has none. */
    avatarVersion: hexDigest.optional(),
  })
  .strict();
export type User = z.infer<typeof UserSchema>;

export const ImCredentialsSchema = z.object({ token: z.string().min(1), userId: idText }).strict();
export type ImCredentials = z.infer<typeof ImCredentialsSchema>;

export const AuthSessionSchema = z
  .object({
    accessToken: z.string().min(1),
    expiresAt: positiveNumber,
    user: UserSchema,
    im: ImCredentialsSchema,
  })
  .strict()
  .refine((session) => session.user.openImUserId === session.im.userId, {
    message: "IM identity does not match the authenticated user",
  });
export type AuthSession = z.infer<typeof AuthSessionSchema>;

/** The server's error body. Lenient, so that a newer server's extra fields do not hide its code. */
export const ApiErrorSchema = z.object({
  code: boundedText(1, 128),
  message: boundedText(0, 512),
  requestId: boundedText(0, 128).optional(),
});
export type ApiError = z.infer<typeof ApiErrorSchema>;

const usernameNumber = z.number().int().min(0).max(999_999_999_999);

export const UsernameRuleSchema = z
  .object({
    prefix: z
      .string()
      .trim()
      .regex(/^[A-Za-z][A-Za-z0-9_]{0,19}$/)
      .toLowerCase(),
    minimum: usernameNumber,
    maximum: usernameNumber,
  })
  .strict()
  .refine(
    ({ prefix, minimum, maximum }) =>
      minimum <= maximum && prefix.length + String(minimum).length >= 3,
    { message: "用户名数字范围无效，生成的用户名须为3至32位。" },
  );
export type UsernameRule = z.infer<typeof UsernameRuleSchema>;

export const DEFAULT_USERNAME_RULE: UsernameRule = Object.freeze({
  prefix: "velmar",
  minimum: 700_000_000,
  maximum: 999_999_999,
});

export const ClientPlatformSchema = z.enum(["web", "android", "ios"]);
export type ClientPlatform = z.infer<typeof ClientPlatformSchema>;

/** Keeps a login on the device between two launches. */
export const SessionResumeTicketSchema = z
  .object({
    serverOrigin: z.string().max(2048).refine(isCanonicalOrigin),
    instanceId: uuid,
    userId: idText,
    accessToken: z.string().regex(/^[\x21-\x7e]{1,8192}$/),
    expiresAt: positiveNumber,
    platform: ClientPlatformSchema,
  })
  .strict();
export type SessionResumeTicket = z.infer<typeof SessionResumeTicketSchema>;

function isCanonicalOrigin(text: string): boolean {
  try {
    const url = new URL(text);
    return (url.protocol === "http:" || url.protocol === "https:") && url.origin === text;
  } catch {
    return false;
  }
}

const SessionIdentitySchema = z
  .object({ platform: ClientPlatformSchema, expiresAt: positiveNumber, user: UserSchema })
  .strict();

/** Who a resumed session belongs to. Servers that do not report session details answer with the bare user. */
export const SessionResumeIdentitySchema = z.union([SessionIdentitySchema, UserSchema]);
