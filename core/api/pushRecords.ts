/*
 * Declares what push-device requests carry and what their answers must look like. All of it grows
 * from one identity: a revocation adds the expected session and revision, a registration adds a
 * token to that, and a binding adds the server's state. The two answers wrap a binding and refine
 * it against the caller's session. Extending keeps an object strict, so unknown keys are refused
 * at each level.
 */
import { z } from "zod";
import { boundedText, positiveNumber, uuid } from "../kernel/fields";

/** Push-device requests that may run at once for one sign-in. */
export const MAX_PUSH_DEVICES_PER_SESSION = 8;
// Limits that the server keeps.
export const MAX_PUSH_DEVICES_PER_ACCOUNT = 64;
/**
 * 24 hours: 24 × 60 × 60 × 1000 milliseconds.
 */
export const PUSH_DEVICE_REGISTRATION_TTL_MS = 86_400_000;
export const PUSH_DEVICE_RECEIPT_LIMIT = 32;

/** The push channel of one installation. */
export const PushDeviceIdentitySchema = z
  .object({
    installationId: uuid,
    appId: boundedText(3, 128).regex(/^[A-Za-z][A-Za-z0-9_-]*(\.[A-Za-z0-9_-]+)+$/),
    provider: z.enum(["apns", "fcm", "jpush"]),
    environment: z.enum(["development", "production"]),
  })
  .strict();
export type PushDeviceIdentity = z.infer<typeof PushDeviceIdentitySchema>;

/**
 * An expectedRevision of 0 is allowed; the receipt must then report 1 as applied.
 */
export const PushDeviceRevocationSchema = PushDeviceIdentitySchema.extend({
  requestId: uuid,
  expectedSessionId: uuid,
  /** One below the largest exact number, so that the applied revision is exact too. */
  expectedRevision: z
    .number()
    .int()
    .min(0)
    .max(Number.MAX_SAFE_INTEGER - 1),
});
export type PushDeviceRevocation = z.infer<typeof PushDeviceRevocationSchema>;

/**
 * The pattern admits no whitespace and bounds the token to between 8 and 2048 characters.
 */
export const PushDeviceRegistrationSchema = PushDeviceRevocationSchema.extend({
  token: z.string().regex(/^[A-Za-z0-9_:.+/=-]{8,2048}$/),
});
export type PushDeviceRegistration = z.infer<typeof PushDeviceRegistrationSchema>;

/**
 * The two literals accept one value each, so an answer with another verification or delivery fails
 * as a whole.
 */
export const PushDeviceBindingSchema = PushDeviceIdentitySchema.extend({
  instanceId: uuid,
  userId: uuid,
  sessionId: uuid,
  platform: z.enum(["android", "ios"]),
  revision: positiveNumber,
  state: z.enum(["registered", "revoked"]),
  verification: z.literal("unverified"),
  delivery: z.literal("unavailable"),
  expiresAtMs: positiveNumber,
});
export type PushDeviceBinding = z.infer<typeof PushDeviceBindingSchema>;

/**
 * The binding may be absent, but one that is present must belong to the calling session.
 */
export const PushDeviceStateSchema = z
  .object({ callerSessionId: uuid, binding: PushDeviceBindingSchema.optional() })
  .strict()
  .refine(({ binding, callerSessionId }) => !binding || binding.sessionId === callerSessionId);
export type PushDeviceState = z.infer<typeof PushDeviceStateSchema>;

/**
 * The applied revision may lag behind the binding when later changes followed: 5 applied with a
 * binding at 7 passes, 8 applied with a binding at 7 does not.
 */
export const PushDeviceMutationResultSchema = z
  .object({
    callerSessionId: uuid,
    binding: PushDeviceBindingSchema,
    appliedRevision: positiveNumber,
    /** The server had applied this request before and repeats its outcome. */
    replayed: z.boolean(),
  })
  .strict()
  .refine(
    ({ binding, callerSessionId, appliedRevision }) =>
      binding.sessionId === callerSessionId && appliedRevision <= binding.revision,
  );
export type PushDeviceMutationResult = z.infer<typeof PushDeviceMutationResultSchema>;
