import { randomUUID } from "expo-crypto";
import { getDocumentAsync } from "expo-document-picker";
import { File, Paths } from "expo-file-system";
import { copyAsync } from "expo-file-system/legacy";
import { MAX_PRIVATE_ATTACHMENT_BYTES } from "../core/messages/mediaLimits";
import type { DocumentsDoor } from "./documentsDoor";
import { removeFile } from "./fileBytes";
import { fileSizeOf } from "./pickedAsset";

export const documents: DocumentsDoor = {
  async pick(contentType) {
    const { assets } = await getDocumentAsync({ type: contentType, copyToCacheDirectory: false });
    const file = assets?.[0];
    if (!file) return undefined;
    // Not by a name that `clearTemporaryFiles` goes by: it may wait for the next sign-in.
    const uri = fileAt(Paths.cache, `chosen-${randomUUID()}`).uri;
    // One that is too large to be sent is refused by what it says of itself, before it fills the device.
    const told = file.size ?? 0;
    return {
      uri,
      fileName: file.name,
      contentType: file.mimeType,
      byteLength: told > MAX_PRIVATE_ATTACHMENT_BYTES ? told : await copy(file.uri, uri),
      isCopy: true,
    };
  },
};

/** What the package's types for browsers leave out. */
interface PhoneFile {
  readonly uri: string;
  copy(to: PhoneFile): Promise<void>;
}
const fileAt = (...path: ConstructorParameters<typeof File>) =>
  new File(...path) as unknown as PhoneFile;

/**
 * Gives the size that the copy has: what another app tells of its file may be wrong. The picker's own copy would hold up
 * the screen, also while a file comes from a distant store.
 */
async function copy(from: string, to: string): Promise<number> {
  try {
    await fileAt(from).copy(fileAt(to));
    // A store that only hands out a stream leaves the copy empty. This call takes it, but holds up others meanwhile.
    if (!(await fileSizeOf(to))) await copyAsync({ from, to });
    return await fileSizeOf(to);
  } catch (failure) {
    await removeFile(to);
    throw failure;
  }
}
