import type { AttachmentMessage, ImageMessage } from "../../../core/messages/chatMessage";
import type { ConversationAsset } from "../../../core/messages/history/assetEntries";
import type { GroupSummary } from "../../../core/social/groupRecords";

export type MediaMessage = ImageMessage | AttachmentMessage;

export type AssetRow = { readonly key: string } & (
  | { readonly kind: "media"; readonly messages: readonly MediaMessage[] }
  | { readonly kind: "file"; readonly message: AttachmentMessage }
  | { readonly kind: "link"; readonly url: string }
  | { readonly kind: "group"; readonly group: GroupSummary }
);

const MEDIA_IN_A_ROW = 3;

/** What a chat holds as rows of a list, in its order: three pictures to a row, a row for each link. */
export function assetRows(assets: readonly ConversationAsset[]): AssetRow[] {
  const rows: AssetRow[] = [];
  let media: MediaMessage[] = [];
  const closeMediaRow = () => {
    if (media.length === 0) return;
    const ids = media.map(({ clientMsgId }) => clientMsgId);
    rows.push({ key: `media:${ids.join(":")}`, kind: "media", messages: media });
    media = [];
  };
  for (const asset of assets) {
    if (asset.kind === "media") {
      media.push(asset.message);
      if (media.length === MEDIA_IN_A_ROW) closeMediaRow();
      continue;
    }
    closeMediaRow();
    if (asset.kind === "file") {
      const { message } = asset;
      rows.push({ key: message.clientMsgId, kind: "file", message });
    } else if (asset.kind === "link") {
      for (const [index, url] of asset.urls.entries()) {
        rows.push({ key: `${asset.message.clientMsgId}:${index}:${url}`, kind: "link", url });
      }
    } else if (asset.kind === "group") {
      rows.push({ key: `group:${asset.group.id}`, kind: "group", group: asset.group });
    }
  }
  closeMediaRow();
  return rows;
}

export const assetKey = (asset: ConversationAsset): string =>
  asset.kind === "group" ? `group:${asset.group.id}` : asset.message.clientMsgId;
