import { setStringAsync } from "expo-clipboard";
import type { ClipboardDoor } from "./doors";

export const clipboard: ClipboardDoor = {
  async copySensitive(text) {
    try {
      return await setStringAsync(text);
    } catch {
      return false;
    }
  },
};
