import {
  AFTER_FIRST_UNLOCK_THIS_DEVICE_ONLY,
  deleteItemAsync,
  getItemAsync,
  setItemAsync,
  WHEN_UNLOCKED_THIS_DEVICE_ONLY,
} from "expo-secure-store";
import type { SecureStoreDoor } from "./doors";

export const secureStore: SecureStoreDoor = {
  lasting: true,
  get: (key) => getItemAsync(key),
  set: (key, text, access = "unlocked") =>
    setItemAsync(key, text, {
      keychainAccessible:
        access === "unlocked"
          ? WHEN_UNLOCKED_THIS_DEVICE_ONLY
          : AFTER_FIRST_UNLOCK_THIS_DEVICE_ONLY,
    }),
  remove: (key) => deleteItemAsync(key),
};
