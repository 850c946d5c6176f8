import type { DigestDoor } from "./doors";
import { sha256 } from "./sha256";

/** Plain http addresses other than this machine get neither digests nor identifiers from the browser. */
export const digest: DigestDoor = {
  async sha256Hex(text) {
    const bytes = new TextEncoder().encode(text);
    const subtle: SubtleCrypto | undefined = crypto.subtle;
    return hex(subtle ? new Uint8Array(await subtle.digest("SHA-256", bytes)) : sha256(bytes));
  },
  randomUuid() {
    if ("randomUUID" in crypto) return crypto.randomUUID();
    const bytes = (crypto as Crypto).getRandomValues(new Uint8Array(16));
    bytes[6] = ((bytes[6] ?? 0) & 0x0f) | 0x40;
    bytes[8] = ((bytes[8] ?? 0) & 0x3f) | 0x80;
    return hex(bytes).replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
  },
};

function hex(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
}
