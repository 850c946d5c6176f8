/*
 * Builds account scopes and checks that their keys have a single spelling, since a key is accepted
 * only if rebuilding it gives the same text.
 */
import { describe, expect, it } from "vitest";
import { createAccountScope, isCanonicalAccountScopeKey } from "./accountScope";

const instanceId = "11111111-1111-1111-1111-111111111111";

describe("account scope", () => {
  it("has one key for one account", () => {
    const scope = createAccountScope({
      serverOrigin: "https://Chat.Example:443/",
      instanceId,
      userId: 'a"b',
    });
    // The origin loses its capitals, default port and trailing slash, while the quote in the user
    // id is escaped by JSON.
    expect(scope).toEqual({
      serverOrigin: "https://chat.example",
      instanceId,
      userId: 'a"b',
      scopeKey: `["https://chat.example","${instanceId}","a\\"b"]`,
    });
    expect(Object.isFrozen(scope)).toBe(true);
    expect(isCanonicalAccountScopeKey(scope.scopeKey)).toBe(true);
  });

  // The first key parses well and differs only by the space after a comma, which the rebuilt key
  // lacks.
  it.each([
    `["https://chat.example", "${instanceId}","u"]`,
    `["https://chat.example/","${instanceId}","u"]`,
    `["https://chat.example","${instanceId}"]`,
    `["https://chat.example","${instanceId}","u","v"]`,
    `["https://chat.example","not-a-uuid","u"]`,
    `["https://chat.example","${instanceId}",""]`,
    `["http://chat.example","${instanceId}","u"]`,
    "no json",
  ])("refuses the key %s", (key) => {
    expect(isCanonicalAccountScopeKey(key)).toBe(false);
  });

  it("takes plain http on a private network", () => {
    expect(isCanonicalAccountScopeKey(`["http://10.0.0.8:4600","${instanceId}","u"]`)).toBe(true);
  });
});
