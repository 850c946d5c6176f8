import { CoreError } from "../../../core/kernel/CoreError";
import {
  type PrivateStickerIdentity,
  PrivateStickerIdentitySchema,
  WOBO_STICKER_IDS,
} from "../../../core/messages/stickers";
import type { BundledPicture } from "../../../platform/doors";
import { packagedFile } from "../../../platform/packagedFile";
import type { MediaSelection, StickerSelection } from "./MediaSelection";

const PACK_ID = "velmar-wobo-v1";

/** One animation of the mascot that comes with the app. */
export interface NativeSticker {
  readonly id: (typeof WOBO_STICKER_IDS)[number];
  readonly packId: typeof PACK_ID;
  readonly source: BundledPicture;
}

const pictures: Readonly<Record<NativeSticker["id"], BundledPicture>> = {
  "wobo-hi": require("../../../assets/stickers/wobo-hi.gif"),
  "wobo-happy": require("../../../assets/stickers/wobo-happy.gif"),
  "wobo-love": require("../../../assets/stickers/wobo-love.gif"),
  "wobo-ok": require("../../../assets/stickers/wobo-ok.gif"),
  "wobo-surprised": require("../../../assets/stickers/wobo-surprised.gif"),
  "wobo-cry": require("../../../assets/stickers/wobo-cry.gif"),
  "wobo-angry": require("../../../assets/stickers/wobo-angry.gif"),
  "wobo-thanks": require("../../../assets/stickers/wobo-thanks.gif"),
  "wobo-thinking": require("../../../assets/stickers/wobo-thinking.gif"),
  "wobo-sleepy": require("../../../assets/stickers/wobo-sleepy.gif"),
  "wobo-cheer": require("../../../assets/stickers/wobo-cheer.gif"),
  "wobo-shy": require("../../../assets/stickers/wobo-shy.gif"),
};

export const NATIVE_STICKERS: readonly NativeSticker[] = WOBO_STICKER_IDS.map((id) => ({
  id,
  packId: PACK_ID,
  source: pictures[id],
}));

/** What waits to be sent; the file behind it is looked up then. */
export const stickerDraftSelection = (bundle: NativeSticker): StickerSelection => ({
  kind: "gif",
  bundle,
  fileName: fileNameOf(bundle),
  contentType: "image/gif",
  sticker: { packId: bundle.packId, stickerId: bundle.id },
});

export async function selectBundledSticker({
  id,
  packId,
  source,
}: NativeSticker): Promise<MediaSelection> {
  const sticker: PrivateStickerIdentity = PrivateStickerIdentitySchema.parse({
    packId,
    stickerId: id,
  });
  const file = await packagedFile(source);
  if (!file || file.byteLength < 1) {
    throw new CoreError("INVALID_MESSAGE", "内置表情文件不可用。");
  }
  return {
    uri: file.uri,
    fileName: fileNameOf({ id, packId }),
    contentType: "image/gif",
    byteLength: file.byteLength,
    kind: "gif",
    sticker,
  };
}

const fileNameOf = ({ id, packId }: Pick<NativeSticker, "id" | "packId">) => `${packId}--${id}.gif`;
