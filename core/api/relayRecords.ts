import { z } from "zod";
import { boundedText, hexDigest, isAbsoluteUrl, positiveNumber, uuid } from "../kernel/fields";
import { BrowserApplicationTargetSchema } from "./presenceRecords";
import { PushDeviceIdentitySchema } from "./pushRecords";

/**
 * What the device, its home server and a notification relay tell each other. A relay wakes the device through a
 * push service. It knows a binding of device and account; which chat an event belongs to, only the home server.
 */

const { installationId, appId, provider, environment } = PushDeviceIdentitySchema.shape;
const sealedText = boundedText(1, 2048);
const identityProtocol = z.literal(1).optional();

/** The origin and nothing else, written as a URL parser writes it. */
const relayOrigin = z.string().max(2048).refine(isSecureOrigin);

function isSecureOrigin(text: string): boolean {
  return isAbsoluteUrl(text) && text.startsWith("https://") && new URL(text).origin === text;
}

/** Fixed when the app is built. */
export const RelayConfigurationSchema = z.object({ relayOrigin, appId, environment }).strict();
export type RelayConfiguration = z.infer<typeof RelayConfigurationSchema>;

/** Names one state of a binding; each renewal raises the revision. */
const bindingName = { bindingId: uuid, revision: positiveNumber };
export const RelayBindingNameSchema = z.object(bindingName).strict();
export type RelayBindingName = z.infer<typeof RelayBindingNameSchema>;

/** A binding that this device has asked for and may have to revoke. */
export const NativeRelayLedgerEntrySchema = z
  .object({
    relayOrigin,
    instanceId: uuid,
    ...bindingName,
    /** Only the device and the relay know it. */
    ownerSecret: z.string().regex(/^[A-Za-z0-9_-]{43}$/),
    /** What the home server allowed the relay. */
    grant: sealedText,
    expiresAtMs: positiveNumber,
    appId: z.string().max(128).optional(),
    provider: provider.optional(),
    environment: environment.optional(),
    installationId: installationId.optional(),
    /** Of the push token that relay and home server have both confirmed. */
    confirmedTokenHash: hexDigest.optional(),
    /** The relay names its notification of a message as the app names its own. */
    notificationIdentityProtocol: identityProtocol,
  })
  .strict();
export type NativeRelayLedgerEntry = z.infer<typeof NativeRelayLedgerEntrySchema>;

/** What the relay answers to a new binding; the receipt is for the home server. */
export const RelayBindingReceiptSchema = z
  .object({ receipt: sealedText, ...bindingName, expiresAtMs: positiveNumber })
  .strict();
export type RelayBindingReceipt = z.infer<typeof RelayBindingReceiptSchema>;

/** The data of every notification that a relay pushes. */
export const RelayEnvelopeSchema = z
  .object({
    schemaVersion: z.literal(1),
    kind: z.literal("velmar-relay"),
    ...bindingName,
    eventId: uuid,
  })
  .strict();
export type RelayEnvelope = z.infer<typeof RelayEnvelopeSchema>;

/** The data of the push by which a device learns whether pushes reach it. */
export const NativeFcmProbeSchema = z
  .object({
    schemaVersion: z.literal(1),
    kind: z.literal("velmar-relay-probe"),
    ...bindingName,
    probeId: uuid,
  })
  .strict();

/** What an event stands for: a message, or a list of requests. */
export const locatorSchema = z.union([
  BrowserApplicationTargetSchema,
  z.object({ conversationId: boundedText(1, 512), clientMsgId: boundedText(1, 256) }).strict(),
]);
export type RelayLocator = z.infer<typeof locatorSchema>;

// The operations of the home server under /v1/push-relay/.

export const RelayGrantRequestSchema = z
  .object({
    bindingId: uuid,
    /** 0 for a new binding. */
    expectedRevision: z
      .number()
      .int()
      .min(0)
      .max(Number.MAX_SAFE_INTEGER - 1),
    installationId,
    appId,
    provider,
    environment,
    notificationIdentityProtocol: identityProtocol,
    apnsBadge: z.literal(true).optional(),
  })
  .strict();
export type RelayGrantRequest = z.infer<typeof RelayGrantRequestSchema>;

export const RelayGrantSchema = z
  .object({
    grant: sealedText,
    revision: positiveNumber,
    expiresAtMs: positiveNumber,
    notificationIdentityProtocol: identityProtocol,
  })
  .strict();
export type RelayGrant = z.infer<typeof RelayGrantSchema>;

export const RelayConfirmRequestSchema = z.object({ receipt: sealedText }).strict();

export const RelayConfirmationSchema = z
  .object({ ...bindingName, state: z.literal("registered"), expiresAtMs: positiveNumber })
  .strict();

export const RelayStatusRequestSchema = z.object({ bindingId: uuid }).strict();

export const RelayStatusSchema = z
  .object({
    ...bindingName,
    state: z.enum(["pending", "registered", "revoked"]),
    expiresAtMs: positiveNumber,
  })
  .strict();
export type RelayStatus = z.infer<typeof RelayStatusSchema>;

export const RelayRevocationRequestSchema = z
  .object({
    ...bindingName,
    /** Ends a grant too whose answer never arrived. */
    cancelGrant: RelayGrantRequestSchema.optional(),
  })
  .strict();

export const RelayRevocationSchema = z
  .object({ revoked: z.literal(true), relay: z.enum(["confirmed", "pending"]) })
  .strict();

/** Asks for the locator of an event: "resolve", "recover" and "resolve-presented". */
export const RelayEventSchema = z.object({ ...bindingName, eventId: uuid }).strict();
export type RelayEvent = z.infer<typeof RelayEventSchema>;
