import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import type { SharedObject } from "./expoFetch";

const IV_BYTES = 12;
const TAG_BYTES = 16;

type Format = "bytes" | "base64";
type Bytes = Uint8Array | string;
interface Options {
  readonly additionalData?: string;
  readonly output?: Format;
}

const bytesOf = (given: Bytes) => Buffer.from(given as string, "base64");
const formatted = (bytes: Buffer, format?: Format) =>
  format === "base64" ? bytes.toString(format) : new Uint8Array(bytes);

/** The native half of Expo's encryption. Its options have the names that Android reads, not those of its types. */
export function expoCrypto(SharedObject: SharedObject) {
  class EncryptionKey extends SharedObject {
    bytes = randomBytes(32);
    static async generate() {
      return new EncryptionKey();
    }
    static async import(text: string, encoding: "hex" | "base64") {
      return Object.assign(new EncryptionKey(), { bytes: Buffer.from(text, encoding) });
    }
    async encoded(encoding: "hex" | "base64") {
      return this.bytes.toString(encoding);
    }
  }

  class SealedData extends SharedObject {
    content = Buffer.alloc(0);
    ivSize = 0;
    static fromParts(iv: Bytes, ciphertextWithTag: Bytes) {
      return SealedData.of(bytesOf(iv), bytesOf(ciphertextWithTag));
    }
    static of(iv: Buffer, ...parts: Buffer[]) {
      const content = Buffer.concat([iv, ...parts]);
      return Object.assign(new SealedData(), { content, ivSize: iv.length });
    }
    async iv(format?: Format) {
      return formatted(this.content.subarray(0, this.ivSize), format);
    }
    async combined(format?: Format) {
      return formatted(this.content, format);
    }
    async ciphertext(options: { includeTag?: boolean; outputFormat?: Format } = {}) {
      const end = options.includeTag ? undefined : -TAG_BYTES;
      return formatted(this.content.subarray(this.ivSize, end), options.outputFormat);
    }
  }

  return {
    EncryptionKey,
    SealedData,
    async encryptAsync(plaintext: Bytes, key: EncryptionKey, { additionalData = "" }: Options) {
      const iv = randomBytes(IV_BYTES);
      const cipher = createCipheriv("aes-256-gcm", key.bytes, iv).setAAD(bytesOf(additionalData));
      const text = cipher.update(bytesOf(plaintext));
      return SealedData.of(iv, text, cipher.final(), cipher.getAuthTag());
    },
    async decryptAsync(
      { content, ivSize }: SealedData,
      key: EncryptionKey,
      { additionalData = "", output }: Options,
    ) {
      const iv = content.subarray(0, ivSize);
      const cipher = createDecipheriv("aes-256-gcm", key.bytes, iv)
        .setAAD(bytesOf(additionalData))
        .setAuthTag(content.subarray(-TAG_BYTES));
      const text = cipher.update(content.subarray(ivSize, -TAG_BYTES));
      cipher.final();
      // Java lets a cipher ask for more room than it fills, and the package gives all of it.
      return formatted(Buffer.concat([text, Buffer.alloc(TAG_BYTES)]), output);
    },
  };
}
