import { createHash, createHmac, randomBytes, scrypt, timingSafeEqual } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";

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
    const path = dataDir && join(dataDir, "signing.key");
    if (path && existsSync(path)) {
      this.#key = readFileSync(path);
      return;
    }
    this.#key = randomBytes(32);
    if (!path) return;
    mkdirSync(dataDir, { recursive: true, mode: 0o700 });
    writeFileSync(path, this.#key, { mode: 0o600 });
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
