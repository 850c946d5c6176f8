import { useMemo } from "react";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type { ConversationAsset } from "../../../core/messages/history/assetEntries";
import { selectConversationAssets } from "../../../core/messages/history/conversationAssets";
import { useKeptPages } from "../../ui/lists/useKeptPages";
import type { AssetCategory } from "../../ui/page/contracts";
import { useProduct } from "../../ui/page/productContext";
import { assetKey, type MediaMessage } from "./assetRowList";

const MESSAGES_A_PAGE = 50;
const GROUPS_A_PAGE = 10;

/** What a chat holds. Before the first page has come, what the session holds of it already. */
export function useAssets(
  { id, recipient }: ConversationSummary,
  category: AssetCategory,
  list: string,
  canLoad: boolean,
) {
  const { api, session, snapshot } = useProduct();
  const { groupsRevision, recoveryRevision, messageDeletionRevision } = snapshot;
  const changes = category === "groups" ? groupsRevision : messageDeletionRevision;
  const page = useKeptPages<ConversationAsset>({
    load: async (cursor) => {
      const from = cursor !== undefined && { cursor };
      if (category !== "groups") {
        const request = { conversationId: id, category, limit: MESSAGES_A_PAGE, ...from };
        return session.listConversationAssets(request, true);
      }
      if (recipient.kind === "group") return { items: [] };
      const request = { peerUserId: recipient.id, limit: GROUPS_A_PAGE, ...from };
      const { items, nextCursor } = await api.listMutualGroups(request);
      return { items: items.map((group) => ({ kind: "group", group }) as const), nextCursor };
    },
    keyOf: assetKey,
    list,
    revision: canLoad ? JSON.stringify([recoveryRevision, changes]) : undefined,
  });
  // Another list is chosen from anew.
  const select = useMemo(() => selectConversationAssets(id, category), [id, category, list]);
  const items = page.loaded || category === "groups" ? page.items : undefined;
  return { page, assets: select(snapshot.messages, items) };
}

export function findMedia(
  assets: readonly ConversationAsset[],
  id: string,
): MediaMessage | undefined {
  for (const asset of assets) {
    const isMedia = asset.kind === "media" || asset.kind === "file";
    if (isMedia && asset.message.clientMsgId === id) return asset.message;
  }
  return undefined;
}
