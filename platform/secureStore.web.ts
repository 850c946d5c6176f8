import { canEncrypt, readSecret, removeSecret, writeSecret } from "./browserSecrets";
import { trouble } from "./browserStorage";
import type { SecureStoreDoor } from "./doors";

export const secureStore: SecureStoreDoor = {
  get lasting() {
    return canEncrypt && trouble.getSnapshot() === undefined;
  },
  get: async (key) => (await readSecret(key)) ?? null,
  set: (key, text) => writeSecret(key, text),
  remove: removeSecret,
};
