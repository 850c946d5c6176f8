import { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { boundedText, userId } from "../kernel/fields";
import { type GroupPage, GroupPageSchema } from "../social/groupRecords";
import { conversationIdText, scopeKeyText } from "./messageFields";

export const MutualGroupsPageSchema = GroupPageSchema;
export type MutualGroupsPage = GroupPage;

export const ConversationAssetCategorySchema = z.enum(["media", "files", "links"]);
export type ConversationAssetCategory = z.infer<typeof ConversationAssetCategorySchema>;

const limit = z.number().int().min(1).max(100);

/** `limit` counts the messages that one page reads, not the assets among them. */
export const ConversationAssetsRequestSchema = z
  .object({
    conversationId: conversationIdText,
    category: ConversationAssetCategorySchema,
    cursor: boundedText(1, 4096).optional(),
    limit,
  })
  .strict();
export type ConversationAssetsRequest = z.infer<typeof ConversationAssetsRequestSchema>;

export const MutualGroupsRequestSchema = z
  .object({
    peerUserId: userId,
    limit: z.number().int().min(1).max(20),
    cursor: boundedText(1, 512).optional(),
  })
  .strict();
export type MutualGroupsRequest = z.infer<typeof MutualGroupsRequestSchema>;

const AssetCursorSchema = z
  .object({
    version: z.literal(1),
    scopeKey: scopeKeyText,
    conversationId: conversationIdText,
    category: ConversationAssetCategorySchema,
    limit,
    historyCursor: boundedText(1, 256),
  })
  .strict();
const AssetCursorTextSchema = boundedText(1, 4096);

export interface ConversationAssetsPagination {
  readonly historyCursor: string | undefined;
  /** The cursor of the next page, from the next cursor of the history. */
  nextCursor(historyCursor: string | undefined): string | undefined;
}

/** Ties the cursor of the history to the account, chat and page size that it was made for. */
export function conversationAssetsPagination(
  { conversationId, category, limit, cursor }: ConversationAssetsRequest,
  scopeKey: string,
): ConversationAssetsPagination {
  const base = { version: 1, scopeKey, conversationId, category, limit } as const;
  const current = cursor === undefined ? undefined : readCursor(cursor);
  const fits =
    !current ||
    (current.scopeKey === scopeKey &&
      current.conversationId === conversationId &&
      current.category === category &&
      current.limit === limit);
  if (!fits) throw changedConditions();
  return {
    historyCursor: current?.historyCursor,
    nextCursor: (historyCursor) => {
      if (historyCursor === undefined) return undefined;
      if (historyCursor === current?.historyCursor) {
        throw new CoreError("INVALID_RESPONSE", "资料分页未前进，请重新加载。");
      }
      const next = AssetCursorSchema.parse({ ...base, historyCursor });
      return AssetCursorTextSchema.parse(JSON.stringify(next));
    },
  };
}

function readCursor(cursor: string): z.infer<typeof AssetCursorSchema> {
  try {
    return AssetCursorSchema.parse(JSON.parse(cursor));
  } catch {
    throw changedConditions();
  }
}

function changedConditions(): CoreError {
  return new CoreError("INVALID_MESSAGE", "资料分页条件已变化，请重新加载。");
}
