import { canEncrypt, readSecret, removeSecret, writeSecret } from "./browserSecrets";
import type { SecureStoreDoor } from "./doors";

export const secureStore: SecureStoreDoor = {
  lasting: canEncrypt,
  get: async (key) => (await readSecret(key)) ?? null,
  set: (key, text) => writeSecret(key, text),
  remove: removeSecret,
};
