import { CoreError } from "../../../core/kernel/CoreError";

/** One account's name in the cache directory, which tells nobody whose it is. */
export class MediaCacheScope {
  readonly #scopeKey: string;
  readonly #sha256Hex: (text: string) => Promise<string>;
  #hash: Promise<string> | undefined;

  constructor(scopeKey: string, sha256Hex: (text: string) => Promise<string>) {
    this.#scopeKey = scopeKey;
    this.#sha256Hex = sha256Hex;
  }

  async hash(): Promise<string> {
    if (!this.#scopeKey) throw new CoreError("STALE_SESSION", "账号已退出，请重新登录。");
    this.#hash ??= this.#sha256Hex(this.#scopeKey).catch((error: unknown) => {
      // The next caller tries again.
      this.#hash = undefined;
      throw error;
    });
    return this.#hash;
  }
}
