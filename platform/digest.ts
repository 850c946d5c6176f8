import { CryptoDigestAlgorithm, digestStringAsync, randomUUID } from "expo-crypto";
import type { DigestDoor } from "./doors";

export const digest: DigestDoor = {
  sha256Hex: (text) => digestStringAsync(CryptoDigestAlgorithm.SHA256, text),
  randomUuid: () => randomUUID(),
};
