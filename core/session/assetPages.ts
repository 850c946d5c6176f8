import { CoreError } from "../kernel/CoreError";
import {
  type ConversationAssetsRequest,
  ConversationAssetsRequestSchema,
  conversationAssetsPagination,
} from "../messages/assetRecords";
import { type ChatMessage, normalizeMessage } from "../messages/chatMessage";
import {
  type ConversationAsset,
  conversationAssetSources,
  visibleConversationAsset,
} from "../messages/history/assetEntries";
import { messageById, readVisible } from "./history";
import { rememberLocatedMessages } from "./locatedMessages";
import type { SessionCore } from "./state/SessionCore";
import type { SessionPage } from "./state/SessionSnapshot";

/** A page of a chat's shared media, files or links. `raw` keeps the entries as they were read. */
export async function listConversationAssets(
  core: SessionCore,
  request: ConversationAssetsRequest,
  raw: boolean,
): Promise<SessionPage<ConversationAsset>> {
  const lease = core.requireReady();
  const { scopeKey } = lease.scope;
  const input = ConversationAssetsRequestSchema.parse(request);
  const { conversationId, category, limit } = input;
  const pagination = conversationAssetsPagination(input, scopeKey);
  const page = await core.runRead(lease, () =>
    core.im.loadHistory({ conversationId, cursor: pagination.historyCursor, limit }),
  );
  if (!Array.isArray(page.items) || page.items.length > limit) {
    throw new CoreError("INVALID_RESPONSE", "资料分页数量无效。");
  }
  const messages = page.items.map(normalizeMessage);
  const belongs = (message: ChatMessage) =>
    message.scopeKey === scopeKey && message.conversationId === conversationId;
  if (!messages.every(belongs)) {
    throw new CoreError("INVALID_MESSAGE", "资料消息不属于当前实例账号与会话。");
  }
  const visible = await readVisible(core, lease, messages);
  const nextCursor = pagination.nextCursor(page.nextCursor);
  const sources = conversationAssetSources(visible, category);
  rememberLocatedMessages(
    core,
    sources.flatMap((asset: ConversationAsset) =>
      asset.kind === "media" || asset.kind === "file" ? [asset.message] : [],
    ),
  );
  const items = raw
    ? sources
    : sources.flatMap((asset: ConversationAsset) => currentAsset(core, asset));
  return nextCursor === undefined ? { items } : { items, nextCursor };
}

function currentAsset(core: SessionCore, asset: ConversationAsset): ConversationAsset[] {
  if (asset.kind === "group") return [asset];
  const { conversationId, clientMsgId } = asset.message;
  return visibleConversationAsset(asset, messageById(core, conversationId, clientMsgId));
}
