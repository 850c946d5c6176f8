import { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { boundedText, countNumber, hexDigest, trimmedText, uuid } from "../kernel/fields";
import { PinConversationSchema, PinMessageReferenceSchema } from "../messages/pinRecords";

const revision = countNumber;
const moment = countNumber;
const details = trimmedText(0, 2000);
const requiredResponse = trimmedText(1, 2000);

/** A messaging user id as the server provisions it. */
export const ManagedUserIdSchema = hexDigest;
export const ManagedGroupIdSchema = z.string().regex(/^[A-Za-z0-9_-]{1,256}$/);

export const SafetyPolicySchema = z
  .object({
    operator: trimmedText(0, 200),
    contactEmail: trimmedText(0, 254),
    privacyUrl: trimmedText(0, 2048),
    deletionUrl: trimmedText(0, 2048),
    terms: trimmedText(0, 12_000),
    privacy: trimmedText(0, 20_000),
    retention: trimmedText(0, 8000),
    deletionInstructions: trimmedText(0, 8000),
    dataDisclosure: trimmedText(0, 12_000),
  })
  .strict();
export type SafetyPolicy = z.infer<typeof SafetyPolicySchema>;

export const EMPTY_SAFETY_POLICY: SafetyPolicy = Object.freeze({
  operator: "",
  contactEmail: "",
  privacyUrl: "",
  deletionUrl: "",
  terms: "",
  privacy: "",
  retention: "",
  deletionInstructions: "",
  dataDisclosure: "",
});

export const PublicSafetyPolicySchema = z
  .object({ revision, publishedAt: moment, policy: SafetyPolicySchema.nullable() })
  .strict();
export type PublicSafetyPolicy = z.infer<typeof PublicSafetyPolicySchema>;

export const SafetyConsentSchema = z
  .object({ requiredRevision: revision, acceptedRevision: revision })
  .strict();
export type SafetyConsent = z.infer<typeof SafetyConsentSchema>;

export const SafetyTargetSchema = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("user"), userId: ManagedUserIdSchema }).strict(),
  z.object({ kind: z.literal("group"), groupId: ManagedGroupIdSchema }).strict(),
  z
    .object({
      kind: z.literal("message"),
      conversation: PinConversationSchema,
      message: PinMessageReferenceSchema,
    })
    .strict(),
]);
export type SafetyTarget = z.infer<typeof SafetyTargetSchema>;

export const ReportReasonSchema = z.enum([
  "harassment",
  "hate",
  "sexual",
  "child_safety",
  "violence",
  "fraud",
  "spam",
  "other",
]);
export type ReportReason = z.infer<typeof ReportReasonSchema>;

export const CreateSafetyReportSchema = z
  .object({ requestId: uuid, target: SafetyTargetSchema, reason: ReportReasonSchema, details })
  .strict();
export type CreateSafetyReport = z.infer<typeof CreateSafetyReportSchema>;

export const SafetyReportSchema = z
  .object({
    id: uuid,
    target: SafetyTargetSchema,
    reason: ReportReasonSchema,
    details,
    evidence: boundedText(0, 512),
    status: z.enum(["open", "reviewing", "processing", "resolved", "dismissed"]),
    revision,
    createdAt: moment,
    updatedAt: moment,
    response: details,
  })
  .strict();
export type SafetyReport = z.infer<typeof SafetyReportSchema>;

export const SafetyReportPageSchema = z
  .object({ items: z.array(SafetyReportSchema).max(30), nextCursor: uuid.optional() })
  .strict();
export type SafetyReportPage = z.infer<typeof SafetyReportPageSchema>;

/** Lets whoever asked for a deletion follow it, signed in or not. */
export const DeletionProofSchema = z
  .object({ id: uuid, secret: z.string().regex(/^[A-Za-z0-9_-]{32,128}$/) })
  .strict();
export type DeletionProof = z.infer<typeof DeletionProofSchema>;

export const RequestDeletionSchema = DeletionProofSchema.extend({
  password: boundedText(1, 128),
  confirm: z.literal("DELETE"),
});
export type RequestDeletion = z.infer<typeof RequestDeletionSchema>;

export const PublicRequestDeletionSchema = RequestDeletionSchema.extend({
  username: trimmedText(1, 32),
});
export type PublicRequestDeletion = z.infer<typeof PublicRequestDeletionSchema>;

export const DeletionStatusSchema = z
  .object({
    id: uuid,
    status: z.enum(["requested", "processing", "completed"]),
    revision,
    createdAt: moment,
    updatedAt: moment,
    response: details,
  })
  .strict();
export type DeletionStatus = z.infer<typeof DeletionStatusSchema>;

export interface SafetyPolicyReader {
  policy(signal?: AbortSignal): Promise<PublicSafetyPolicy>;
  consent(signal?: AbortSignal): Promise<SafetyConsent>;
}

/** The rules that the user still has to accept, if any. */
export async function requiredSafetyPolicy(
  safety: SafetyPolicyReader,
  signal?: AbortSignal,
): Promise<PublicSafetyPolicy | undefined> {
  // The rules may change between the two reads; a second pair then settles it.
  for (let attempt = 0; attempt < 2; attempt += 1) {
    const [rules, consent] = await Promise.all([safety.policy(signal), safety.consent(signal)]);
    if (signal?.aborted) throw new CoreError("REQUEST_CANCELLED", "规则读取已取消。");
    if (rules.revision !== consent.requiredRevision) continue;
    const isRequired = rules.policy !== null && consent.requiredRevision > consent.acceptedRevision;
    return isRequired ? rules : undefined;
  }
  throw new CoreError("INVALID_RESPONSE", "服务器规则正在更新，请重新读取。");
}

// Records of the operator's side. The app neither sends nor reads them.

export const AdminSafetyPolicySchema = z
  .object({ revision, draft: SafetyPolicySchema, published: PublicSafetyPolicySchema })
  .strict();

export const SafetyPolicyUpdateSchema = z
  .object({ revision, policy: SafetyPolicySchema, publish: z.boolean() })
  .strict();

export const ReviewSafetyReportSchema = z
  .object({
    id: uuid,
    revision,
    status: z.enum(["reviewing", "resolved", "dismissed"]),
    action: z.enum(["none", "suspend_user", "dismiss_group", "remove_message"]),
    response: requiredResponse,
  })
  .strict();

export const SafetyCaseContentSchema = z
  .object({
    text: boundedText(0, 20_000),
    available: z.boolean(),
    media: z
      .object({
        url: z.string().url(),
        kind: z.enum(["image", "attachment"]),
        expiresAt: z.number().int(),
      })
      .optional(),
  })
  .strict();

export const DeletionCleanupSchema = z
  .object({
    mediaRemoved: countNumber,
    messagesRemoved: countNumber,
    mediaDone: z.boolean(),
    relayDone: z.boolean(),
    messagesDone: z.boolean(),
    profileDone: z.boolean(),
    relationsDone: z.boolean(),
    lastError: boundedText(0, 300),
    busyUntil: moment,
  })
  .strict();

export const EMPTY_DELETION_CLEANUP: z.infer<typeof DeletionCleanupSchema> = Object.freeze({
  mediaRemoved: 0,
  messagesRemoved: 0,
  mediaDone: false,
  relayDone: false,
  messagesDone: false,
  profileDone: false,
  relationsDone: false,
  lastError: "",
  busyUntil: 0,
});

export const AdvanceDeletionSchema = z.object({ id: uuid, revision }).strict();

export const AdminDeletionSchema = DeletionStatusSchema.extend({
  userId: ManagedUserIdSchema,
  username: z.string(),
  evidence: z.record(z.string(), details),
  cleanup: DeletionCleanupSchema,
});

export const AdminDeletionPageSchema = z
  .object({ items: z.array(AdminDeletionSchema).max(30), nextCursor: uuid.optional() })
  .strict();

const evidence = trimmedText(10, 2000);

export const DeletionEvidenceSchema = z
  .object({
    businessData: evidence,
    openImData: evidence,
    media: evidence,
    pushProviders: evidence,
    backupsAndRetention: evidence,
  })
  .strict();

export const ReviewDeletionSchema = z
  .object({
    id: uuid,
    revision,
    status: z.enum(["processing", "completed"]),
    response: requiredResponse,
    evidence: DeletionEvidenceSchema.optional(),
  })
  .strict();
