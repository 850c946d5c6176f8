import {
  CoreError,
  type PrivateStickerIdentity,
  PrivateStickerIdentitySchema,
  WOBO_STICKER_IDS,
} from "../../../core/index";
import type { BundledPicture } from "../../../platform/doors";
import { packagedFile } from "../../../platform/packagedFile";
import type { MediaSelection, StickerSelection } from "./MediaSelection";

const PACK_ID = "velmar-wobo-v1";

/** One animation of the mascot that comes with the app. */
export interface NativeSticker {
  readonly id: (typeof WOBO_STICKER_IDS)[number];
  readonly packId: typeof PACK_ID;
  readonly source: BundledPicture | undefined;
}

interface PictureFolder {
  (name: string): BundledPicture;
  keys(): readonly string[];
}

// The bundler puts every file of the folder into the app.
const pictures = (
  require as unknown as { context: (folder: string, deep: boolean, names: RegExp) => PictureFolder }
).context("../../../assets/stickers", false, /\.gif$/);

const pictureOf = (id: string): BundledPicture | undefined => {
  const name = `./${id}.gif`;
  return pictures.keys().includes(name) ? pictures(name) : undefined;
};

export const NATIVE_STICKERS: readonly NativeSticker[] = WOBO_STICKER_IDS.map((id) => ({
  id,
  packId: PACK_ID,
  source: pictureOf(id),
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
  const file = source === undefined ? undefined : await packagedFile(source);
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
