import { pickBrowserFiles } from "./browserFiles";
import type { DocumentsDoor } from "./documentsDoor";

export const documents: DocumentsDoor = {
  pick: async (contentType) => (await pickBrowserFiles(contentType, 1))[0],
};
