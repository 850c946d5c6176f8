import type { ClipboardDoor } from "./doors";
import { nativeModule } from "./nativeModule";

/** VelmarClipboard.kt */
const native = nativeModule<{ copySensitive: (text: string) => Promise<void> }>("VelmarClipboard");

export const clipboard: ClipboardDoor = {
  async copySensitive(text) {
    try {
      await native?.copySensitive(text);
      return native !== undefined;
    } catch {
      return false;
    }
  },
};
