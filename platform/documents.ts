import { randomUUID } from "expo-crypto";
import { getDocumentAsync } from "expo-document-picker";
import { File, Paths } from "expo-file-system";
import type { DocumentsDoor } from "./documentsDoor";
import { fileSizeOf } from "./pickedAsset";

/** What the package's types for browsers leave out. */
interface PhoneFile {
  readonly uri: string;
  copy(to: PhoneFile): Promise<void>;
}
const fileAt = (...path: ConstructorParameters<typeof File>) =>
  new File(...path) as unknown as PhoneFile;

export const documents: DocumentsDoor = {
  async pick(contentType) {
    const { assets } = await getDocumentAsync({ type: contentType, copyToCacheDirectory: false });
    const file = assets?.[0];
    if (!file) return undefined;
    // The picker's own copy would hold up the whole screen, also while a file comes from a distant store.
    const copy = fileAt(Paths.cache, `velmar-${randomUUID()}`);
    await fileAt(file.uri).copy(copy);
    return {
      uri: copy.uri,
      fileName: file.name,
      contentType: file.mimeType,
      // What another app tells of its file may be wrong.
      byteLength: await fileSizeOf(copy.uri),
      isCopy: true,
    };
  },
};
