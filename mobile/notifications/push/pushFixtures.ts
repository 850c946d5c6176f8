/*
 * Supplies the push tests with a provider whose token and failures can be set, a fetch that loses
 * chosen requests, and a signed-in account. The flags and sets are open to the test and are read
 * at each call, so a fault can be switched on or off midway. The fetch of `serverWithFaults` can
 * be handed to `signedInAccount`, whose API client then meets the same faults.
 */
import { randomUUID } from "node:crypto";
import { createApiClient } from "../../../core/api/apiClient";
import type { ApiFetch } from "../../../core/api/http";
import { createAccountScope } from "../../../core/kernel/accountScope";
import { TEST_ORIGIN, TEST_PASSWORD, type TestService } from "../../../e2e/testService";
import type { ConfiguredPushProvider } from "./remotePushProvider";

/** The push service of a device, with a token that can change. */
export class TestPushProvider implements ConfiguredPushProvider {
  readonly availability = "configured";
  readonly platform: "android" | "ios" = "android";
  readonly appId = "chat.pelio.app";
  readonly environment = "production";
  readonly provider = "fcm";
  token = "token-one";
  reads = 0;
  /** What goes wrong. */
  canRemove = true;
  canSubscribe = true;
  readonly listeners = new Set<(raw: unknown) => void>();

  /**
   * Built anew on each access, so it carries the token of that moment, in the three-field form
   * that `parseNativeRemotePushToken` asks for.
   */
  get raw(): unknown {
    return { provider: "fcm", kind: "fcm-registration-token", token: this.token };
  }

  readonly readToken = async (): Promise<unknown> => {
    this.reads += 1;
    return this.raw;
  };

  readonly subscribe = (onToken: (raw: unknown) => void) => {
    // Throws before the listener is added, so a failed subscription leaves nothing behind.
    if (!this.canSubscribe) throw new Error("No listener");
    this.listeners.add(onToken);
    return {
      remove: () => {
        // Throws before the deletion, so the listener stays in the set and `tell` still reaches
        // it.
        if (!this.canRemove) throw new Error("Still listening");
        this.listeners.delete(onToken);
      },
    };
  };

  tell(token: string): void {
    this.token = token;
    for (const listener of this.listeners) listener(this.raw);
  }
}

/** A server whose answers to some requests never arrive. */
export function serverWithFaults(service: Pick<TestService, "fetch">) {
  const lost = new Set<string>();
  // A request whose URL contains an entry of `lost` rejects without being passed to the service.
  // With "/push" in the set, for example, each URL containing that text fails until the entry is
  // deleted.
  const fetch: ApiFetch = (url, request) =>
    [...lost].some((path) => url.includes(path))
      ? Promise.reject(new TypeError("Failed to fetch"))
      : (service.fetch as ApiFetch)(url, request);
  return { lost, fetch };
}

/** A new account that is signed in, as the root hands it to the push session. */
export async function signedInAccount(displayName: string, fetch: ApiFetch) {
  const api = createApiClient({
    serverOrigin: TEST_ORIGIN,
    allowInsecureHttp: true,
    platform: "android",
    fetch,
  });
  // The scope needs the instance id from discovery and the user id from registration, so both
  // calls come before it.
  const { instanceId } = await api.discover();
  const input = { requestId: randomUUID(), displayName, password: TEST_PASSWORD };
  const { user } = await api.register(input);
  const scope = createAccountScope(
    { serverOrigin: TEST_ORIGIN, instanceId, userId: user.id },
    { allowInsecureHttp: true },
  );
  return { api, scope, generation: 1, enabled: true };
}
