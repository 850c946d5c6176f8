import { expect, it } from "vitest";
import type { SessionSnapshot } from "../../../core/session/state/SessionSnapshot";
import type { NativeRelayView } from "../../ui/page/notificationRelay";
import { usesHealthyRemoteTransport } from "./remoteTransport";

const NOW = 1000;
const signIn = { scope: { scopeKey: "a" }, generation: 2 } as SessionSnapshot;
const registered: NativeRelayView = {
  phase: "registered",
  consent: true,
  authorization: { scopeKey: "a", generation: 2 },
  provider: "fcm",
  fcmHealth: { phase: "available", verifiedUntilMs: NOW + 1 },
};

it.each<[string, boolean, Partial<NativeRelayView> | undefined]>([
  ["a test message has arrived lately", true, {}],
  [
    "the proof ends at this moment",
    false,
    { fcmHealth: { phase: "available", verifiedUntilMs: NOW } },
  ],
  ["the proof has no end", false, { fcmHealth: { phase: "available" } }],
  ["the test still runs", false, { fcmHealth: { phase: "checking", verifiedUntilMs: NOW + 1 } }],
  ["another provider needs no proof", true, { provider: "jpush", fcmHealth: undefined }],
  [
    "the binding is of an older sign-in",
    false,
    { authorization: { scopeKey: "a", generation: 1 } },
  ],
  ["the binding is another account's", false, { authorization: { scopeKey: "b", generation: 2 } }],
  ["nobody has agreed", false, { consent: false }],
  ["there is no relay", false, undefined],
])("a relay is trusted or not: %s", (_, trusted, change) => {
  const view = change && { ...registered, ...change };
  expect(usesHealthyRemoteTransport(signIn, view, NOW)).toBe(trusted);
});
