import type { ApiClient } from "../../../core/api/contract";
import { avatarBase64, chooseNativeMedia, disposeSelection } from "../../chat/media/nativeMedia";

/** Lets the person choose a photo and has the server make a folder's picture of it; undefined when they choose none. */
export async function chooseFolderIcon(
  api: Pick<ApiClient, "prepareFolderIcon">,
  signal: AbortSignal,
): Promise<string | undefined> {
  const photo = await chooseNativeMedia("image");
  try {
    if (!photo || signal.aborted) return undefined;
    const contentBase64 = await avatarBase64(photo);
    if (signal.aborted) return undefined;
    const { icon } = await api.prepareFolderIcon({ contentBase64 }, signal);
    return icon;
  } finally {
    disposeSelection(photo);
  }
}
