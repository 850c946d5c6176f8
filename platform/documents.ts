import { getDocumentAsync } from "expo-document-picker";
import type { DocumentsDoor } from "./documentsDoor";
import { fileSizeOf } from "./pickedAsset";

export const documents: DocumentsDoor = {
  async pick(contentType) {
    const { assets } = await getDocumentAsync({ type: contentType, copyToCacheDirectory: true });
    const file = assets?.[0];
    if (!file) return undefined;
    return {
      uri: file.uri,
      fileName: file.name,
      contentType: file.mimeType,
      // What another app tells of its file may be wrong.
      byteLength: await fileSizeOf(file.uri),
      isCopy: true,
    };
  },
};
