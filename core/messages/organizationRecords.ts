import { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { boundedText, countNumber, trimmedText, uuid } from "../kernel/fields";
import { MAX_CHAT_FOLDERS } from "../kernel/limits";
import { REFUSAL_TEXTS } from "../kernel/refusalTexts";

export const MAX_CHAT_FOLDER_TARGETS = 200;
export const MAX_CHAT_NOTES = 2000;
/** Before the icon is written in Base64. */
export const MAX_FOLDER_ICON_BYTES = 65_536;

/** Folder ids are compared in lower case. */
const lowerUuid = uuid.toLowerCase();

/** Texts that every store keeps unchanged. */
const PORTABLE = /^[^\0\p{Surrogate}]*$/u;

export const ChatOrganizationTargetSchema = z
  .object({
    kind: z.enum(["user", "group"]),
    id: boundedText(1, 256)
      .regex(/^[^\s\p{Cc}]*$/u, "Target ID contains whitespace or control characters")
      .regex(PORTABLE, "Target ID contains NUL or an unpaired UTF-16 surrogate"),
  })
  .strict();
/** A chat, as folders and notes name it. */
export type ChatOrganizationTarget = z.infer<typeof ChatOrganizationTargetSchema>;

const MAX_ICON_TEXT = 4 * Math.ceil(MAX_FOLDER_ICON_BYTES / 3);

/** A JPEG image in padded Base64. */
export const FolderIconSchema = boundedText(4, MAX_ICON_TEXT).refine(
  (text) => text.length % 4 === 0 && /^\/9j\/[A-Za-z0-9+/]*={0,2}$/.test(text),
);

export const PreparedFolderIconSchema = z.object({ icon: FolderIconSchema }).strict();
export type PreparedFolderIcon = z.infer<typeof PreparedFolderIconSchema>;

export const FolderNameSchema = trimmedText(1, 24).regex(
  PORTABLE,
  "Folder name contains NUL or an unpaired UTF-16 surrogate",
);

const NoteLabelSchema = trimmedText(0, 64).regex(
  PORTABLE,
  "Note label contains NUL or an unpaired UTF-16 surrogate",
);

export const ChatOrganizationFolderSchema = z
  .object({
    id: lowerUuid,
    name: FolderNameSchema,
    targets: z.array(ChatOrganizationTargetSchema).max(MAX_CHAT_FOLDER_TARGETS),
    icon: FolderIconSchema.optional(),
  })
  .strict()
  .superRefine(({ targets }, context) => refuseRepeats(context, "targets", targets, targetKey));
export type ChatOrganizationFolder = z.infer<typeof ChatOrganizationFolderSchema>;

export const ChatOrganizationNoteSchema = z
  .object({ target: ChatOrganizationTargetSchema, label: NoteLabelSchema })
  .strict();

/** An account's private folders and notes; every change raises the revision. */
export const ChatOrganizationSchema = z
  .object({
    revision: countNumber,
    folders: z.array(ChatOrganizationFolderSchema).max(MAX_CHAT_FOLDERS),
    notes: z.array(ChatOrganizationNoteSchema).max(MAX_CHAT_NOTES),
  })
  .strict()
  .superRefine(({ folders, notes }, context) => {
    refuseRepeats(context, "folders", folders, ({ id }) => id);
    refuseRepeats(context, "folders", folders, ({ name }) => folderNameKey(name));
    refuseRepeats(context, "notes", notes, ({ target }) => targetKey(target));
  });
export type ChatOrganization = z.infer<typeof ChatOrganizationSchema>;

export const ChatOrganizationChangeSchema = z.discriminatedUnion("type", [
  z.object({ type: z.literal("save-folder"), folder: ChatOrganizationFolderSchema }).strict(),
  z.object({ type: z.literal("delete-folder"), folderId: lowerUuid }).strict(),
  z
    .object({
      type: z.literal("reorder-folders"),
      folderIds: z
        .array(lowerUuid)
        .max(MAX_CHAT_FOLDERS)
        .superRefine((ids, context) => refuseRepeats(context, undefined, ids, (id) => id)),
    })
    .strict(),
  z
    .object({
      type: z.literal("set-note"),
      target: ChatOrganizationTargetSchema,
      label: NoteLabelSchema,
    })
    .strict(),
]);
export type ChatOrganizationChange = z.infer<typeof ChatOrganizationChangeSchema>;

export const ChatOrganizationMutationSchema = z
  .object({
    requestId: lowerUuid,
    expectedRevision: countNumber,
    change: ChatOrganizationChangeSchema,
  })
  .strict();
export type ChatOrganizationMutation = z.infer<typeof ChatOrganizationMutationSchema>;

/** `replayed`: the server had applied this request before, and may have applied others since. */
export const ChatOrganizationMutationResultSchema = z
  .object({
    organization: ChatOrganizationSchema,
    appliedRevision: countNumber,
    replayed: z.boolean(),
  })
  .strict()
  .refine(
    ({ organization, appliedRevision, replayed }) =>
      replayed
        ? appliedRevision <= organization.revision
        : appliedRevision === organization.revision,
    { message: "Mutation receipt revision is inconsistent" },
  );
export type ChatOrganizationMutationResult = z.infer<typeof ChatOrganizationMutationResultSchema>;

/** The key of a target that is known to be valid. */
export function targetKey({ kind, id }: ChatOrganizationTarget): string {
  return JSON.stringify([kind, id]);
}

/** Names that look alike are the same name. */
export function folderNameKey(name: string): string {
  return name.normalize("NFKC").toLowerCase();
}

const REPEATED = "duplicate";

function refuseRepeats<Item>(
  context: z.RefinementCtx,
  field: string | undefined,
  items: readonly Item[],
  keyOf: (item: Item) => string,
): void {
  const seen = new Set<string>();
  for (const [index, item] of items.entries()) {
    const key = keyOf(item);
    if (seen.has(key)) {
      context.addIssue({
        code: "custom",
        message: "Duplicate organization entry",
        path: field === undefined ? [index] : [field, index],
        params: { organizationReason: REPEATED },
      });
    }
    seen.add(key);
  }
}

/** The checked value; whatever is wrong with it becomes one failure that the user understands. */
export function checkOrganization<Output>(
  schema: z.ZodType<Output, z.ZodTypeDef, unknown>,
  value: unknown,
): Output {
  const result = schema.safeParse(value);
  if (result.success) return result.data;
  const { issues } = result.error;
  if (issues.some((issue) => issue.code === "too_big" && issue.type === "array")) {
    throw refused("CHAT_ORGANIZATION_LIMIT_EXCEEDED");
  }
  const isRepeated = (issue: z.ZodIssue) =>
    issue.code === "custom" && issue.params?.["organizationReason"] === REPEATED;
  if (issues.some(isRepeated)) {
    throw organizationConflict("分组名称、标识或目标重复，请调整后重试。");
  }
  throw refused("INVALID_CHAT_ORGANIZATION");
}

/** As the server would refuse it. */
function refused(
  code: "CHAT_ORGANIZATION_LIMIT_EXCEEDED" | "INVALID_CHAT_ORGANIZATION",
): CoreError {
  return new CoreError(code, REFUSAL_TEXTS[code][0]);
}

export function organizationConflict(message: string): CoreError {
  return new CoreError("CHAT_ORGANIZATION_CONFLICT", message);
}
