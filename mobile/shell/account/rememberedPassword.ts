/*
 * Keeps a user name and password as one JSON text under a key derived from the server's origin and
 * instance id. All three operations build that key the same way, so a later save for a server
 * replaces the earlier one, whoever it was for.
 */
import type { ServerIdentity } from "../../../core/kernel/recentServers";
import { jsonKey } from "../../../lib/jsonKey";
import type { SecureStoreDoor } from "../../../platform/doors";

export type RememberedPasswords = ReturnType<typeof createRememberedPasswords>;

/** One password per server, for the very user name it was saved with. */
export function createRememberedPasswords(
  store: SecureStoreDoor,
  sha256Hex: (text: string) => Promise<string>,
) {
  const keyOf = async ({ serverOrigin, instanceId }: ServerIdentity) =>
    `velmar.password.v1.${await sha256Hex(jsonKey(serverOrigin, instanceId))}`;

  return {
    async readRememberedPassword(
      server: ServerIdentity,
      username: string,
    ): Promise<string | undefined> {
      const text = await store.get(await keyOf(server));
      if (!text) return undefined;
      const stored = JSON.parse(text) as { username?: unknown; password?: unknown } | null;
      // Another user name gives undefined and leaves the stored password where it is.
      if (stored?.username !== username || typeof stored.password !== "string") return undefined;
      return stored.password;
    },

    async saveRememberedPassword(
      server: ServerIdentity,
      username: string,
      password: string,
    ): Promise<void> {
      // Refused before anything is written; reading and forgetting don't need a lasting store.
      if (!store.lasting) throw new Error("This device keeps no secrets");
      await store.set(await keyOf(server), JSON.stringify({ username, password }));
    },

    async forgetRememberedPassword(server: ServerIdentity): Promise<void> {
      await store.remove(await keyOf(server));
    },
  };
}
