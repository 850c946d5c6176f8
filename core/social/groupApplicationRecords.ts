import { z } from "zod";
import { boundedText, pageCursor, timeMs, uuid } from "../kernel/fields";
import { isWithinUnicodeLength, isWithinUtf8ByteLimit } from "../kernel/textBounds";
import { ContactSchema, ContactUserIdSchema } from "./contacts/contacts";
import { GroupIdSchema } from "./groupMembers";

/** Travels with a join request, so that the applicant knows it again. Written in this order of keys. */
export const GroupJoinBindingSchema = z
  .object({
    schemaVersion: z.literal(1),
    kind: z.literal("velmar.group.join"),
    instanceId: uuid,
    applicantUserId: ContactUserIdSchema,
    clientOperationId: uuid,
  })
  .strict();

const decision = z.enum(["accept", "reject"]);

/** Says which operation of which manager answered a join request. */
export const GroupApplicationResponseReceiptSchema = z
  .object({
    clientOperationId: uuid,
    decision,
    actorUserId: ContactUserIdSchema,
    handledAtMs: timeMs,
  })
  .strict();

/** What the server puts around the text that came with a join request. */
export const GroupApplicationEnvelopeSchema = z
  .object({
    schemaVersion: z.literal(1),
    kind: z.literal("velmar.group.application"),
    requestId: uuid,
    clientEx: z.string().refine((text) => isWithinUtf8ByteLimit(text, 8192)),
    response: GroupApplicationResponseReceiptSchema.optional(),
  })
  .strict();

/** The handling message that goes with an answer, as JSON text in this order of keys. */
export interface GroupApplicationAnswer {
  readonly schemaVersion: 1;
  readonly kind: "velmar.group.application.response";
  readonly requestId: string;
  readonly requestedAtMs: number;
  readonly clientOperationId: string;
  readonly message: string;
}

/** A note as it can be shown: the service bounds notes in code points. */
const note = boundedText(0, 2048).refine((text) => isWithinUnicodeLength(text, 1024));

export const GroupApplicationSchema = z
  .object({
    groupId: GroupIdSchema,
    groupName: boundedText(1, 256),
    applicant: ContactSchema,
    requestedAtMs: timeMs,
    status: z.enum(["pending", "accepted", "rejected"]),
    message: note,
    messageTruncated: z.literal(true).optional(),
    inviterUserId: ContactUserIdSchema.optional(),
    handledMessage: note.optional(),
    /** Missing when the request did not pass through the server's admission: it can't be answered then. */
    requestId: uuid.optional(),
    joinBinding: GroupJoinBindingSchema.optional(),
    response: GroupApplicationResponseReceiptSchema.optional(),
  })
  .strict()
  .refine(
    ({ messageTruncated, requestId, handledMessage, response, joinBinding, applicant, status }) =>
      !(messageTruncated && requestId !== undefined) &&
      !(handledMessage !== undefined && !response) &&
      (!joinBinding || joinBinding.applicantUserId === applicant.userId) &&
      (!response ||
        (requestId !== undefined &&
          status === (response.decision === "accept" ? "accepted" : "rejected"))),
    { message: "Invalid application identity or response" },
  );
export type GroupApplication = z.infer<typeof GroupApplicationSchema>;

export const GroupApplicationsRequestSchema = z
  .object({
    /** "incoming" to a group that the account manages, "outgoing" from the account. */
    direction: z.enum(["incoming", "outgoing"]),
    groupId: GroupIdSchema.optional(),
    status: z.enum(["pending", "accepted", "rejected"]).optional(),
    cursor: pageCursor.optional(),
    limit: z.number().int().min(1).max(100),
  })
  .strict()
  .refine(({ direction, groupId }) => direction === "outgoing" || groupId !== undefined, {
    message: "Incoming applications require group",
  });
export type GroupApplicationsRequest = z.infer<typeof GroupApplicationsRequestSchema>;

export const GroupApplicationPageSchema = z
  .object({ items: z.array(GroupApplicationSchema).max(100), nextCursor: pageCursor.optional() })
  .strict();
export type GroupApplicationPage = z.infer<typeof GroupApplicationPageSchema>;

export const GroupApplicationLookupSchema = z
  .object({ groupId: GroupIdSchema, applicantUserId: ContactUserIdSchema })
  .strict();
export type GroupApplicationLookup = z.infer<typeof GroupApplicationLookupSchema>;

/** One particular request: a later one of the same applicant has another identity. */
export const GroupApplicationIdentitySchema = z
  .object({ applicantUserId: ContactUserIdSchema, requestId: uuid, requestedAtMs: timeMs })
  .strict();
export type GroupApplicationIdentity = z.infer<typeof GroupApplicationIdentitySchema>;

export function sameGroupApplication(
  application: GroupApplication,
  identity: GroupApplicationIdentity,
): boolean {
  return (
    application.applicant.userId === identity.applicantUserId &&
    application.requestId === identity.requestId &&
    application.requestedAtMs === identity.requestedAtMs
  );
}

export const RequestJoinGroupInputSchema = z
  .object({
    groupId: GroupIdSchema,
    clientOperationId: uuid,
    message: boundedText(0, 1024),
    groupCreatedAtMs: timeMs.optional(),
  })
  .strict();
export type RequestJoinGroupInput = z.infer<typeof RequestJoinGroupInputSchema>;

export const RespondGroupApplicationInputSchema = z
  .object({
    groupId: GroupIdSchema,
    clientOperationId: uuid,
    application: GroupApplicationIdentitySchema,
    decision,
    message: boundedText(0, 1024).optional(),
  })
  .strict();
export type RespondGroupApplicationInput = z.infer<typeof RespondGroupApplicationInputSchema>;
