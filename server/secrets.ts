import { createHash, createHmac, randomBytes, scrypt, timingSafeEqual } from "node:crypto";
import { existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { StartError } from "./failures";

/** It lies beside the data from the first start on. */
export const KEY_NAME = "signing.key";
const KEY_BYTES = 32;

const derive = promisify(scrypt) as (
  password: string,
  salt: Buffer,
  size: number,
) => Promise<Buffer>;

/** Signs what the server hands out, so that it need not remember any token. */
export class Signer {
  readonly #key: Buffer;

  /** The key lies beside the data, readable by the server's own user only. */
  constructor(dataDir?: string) {
    this.#key = dataDir ? storedKey(join(dataDir, KEY_NAME)) : randomBytes(KEY_BYTES);
  }

  /** 43 characters of A-Z, a-z, 0-9, "_" and "-". */
  sign(purpose: string, ...facts: (string | number)[]): string {
    return createHmac("sha256", this.#key)
      .update(JSON.stringify([purpose, ...facts]))
      .digest("base64url");
  }

  verify(signature: string, purpose: string, ...facts: (string | number)[]): boolean {
    return sameText(signature, this.sign(purpose, ...facts));
  }
}

function storedKey(path: string): Buffer {
  if (!existsSync(path)) {
    // Under its own name only once it is whole: a full disk would leave an empty one.
    writeFileSync(`${path}.new`, randomBytes(KEY_BYTES), { mode: 0o600, flush: true });
    renameSync(`${path}.new`, path);
  }
  const key = readFileSync(path);
  if (key.length === KEY_BYTES) return key;
  throw new StartError(
    `${path} has ${key.length} bytes and not ${KEY_BYTES}, so nothing can be signed with it safely. ` +
      "Put the right file back, or delete it: the server makes a new one, and everybody signs in again.",
  );
}

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const hash = await derive(password, salt, 32);
  return `${salt.toString("base64")}:${hash.toString("base64")}`;
}

export async function isPassword(password: string, stored: string): Promise<boolean> {
  const [salt = "", hash = ""] = stored.split(":");
  const given = await derive(password, Buffer.from(salt, "base64"), 32);
  return sameText(given.toString("base64"), hash);
}

export function sha256(data: string | Uint8Array): string {
  return createHash("sha256").update(data).digest("hex");
}

function sameText(a: string, b: string): boolean {
  const first = Buffer.from(a);
  const second = Buffer.from(b);
  return first.length === second.length && timingSafeEqual(first, second);
}
