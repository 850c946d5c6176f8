import { z } from "zod";
import { idText, uuid } from "./fields";
import { type EndpointOptions, parseServerOrigin } from "./instance";

/** One account on one server instance. `scopeKey` is the partition key of everything kept per account. */
export interface AccountScope {
  readonly serverOrigin: string;
  readonly instanceId: string;
  readonly userId: string;
  readonly scopeKey: string;
}

const AccountIdentitySchema = z.object({ instanceId: uuid, userId: idText });

export function createAccountScope(
  input: { readonly serverOrigin: string; readonly instanceId: string; readonly userId: string },
  options: EndpointOptions = {},
): AccountScope {
  const serverOrigin = parseServerOrigin(input.serverOrigin, options);
  const { instanceId, userId } = AccountIdentitySchema.parse(input);
  const scopeKey = JSON.stringify([serverOrigin, instanceId, userId]);
  return Object.freeze({ serverOrigin, instanceId, userId, scopeKey });
}

/** True when the text is a scope key exactly as `createAccountScope` writes it. */
export function isCanonicalAccountScopeKey(text: string): boolean {
  try {
    const [serverOrigin, instanceId, userId] = ScopeKeyPartsSchema.parse(JSON.parse(text));
    const scope = createAccountScope(
      { serverOrigin, instanceId, userId },
      { allowInsecureHttp: true },
    );
    return scope.scopeKey === text;
  } catch {
    // Whatever fails here says the same: not a scope key.
    return false;
  }
}

const ScopeKeyPartsSchema = z.tuple([z.string(), z.string(), z.string()]);
