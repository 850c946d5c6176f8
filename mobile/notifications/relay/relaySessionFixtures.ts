/*
 * Plays the home server, the relay and the phone in memory, so that a real NativeRelaySession can
 * run against them. A grant is plain JSON text: the home server issues it, the relay reads it and
 * hands it back as the receipt, and the home server parses it again on confirm. Tests steer the
 * parties through their public fields and read the outcome from their maps and lists. Fake timers
 * must be on before time is moved with pass.
 */
import { randomBytes, randomUUID } from "node:crypto";
import { vi } from "vitest";
import type {
  ApiClient,
  NotificationRelaySessionPort,
  RelayOperation,
} from "../../../core/api/contract";
import type { RelayBindingName, RelayGrantRequest } from "../../../core/api/relayRecords";
import { createAccountScope } from "../../../core/kernel/accountScope";
import { CoreError } from "../../../core/kernel/CoreError";
import type { ConfiguredPushProvider } from "../push/remotePushProvider";
import { NativeRelaySession } from "./NativeRelaySession";
import type { RelaySessionOptions, RelaySessionView, RelaySyncInput } from "./RelaySessionState";
import { createNativeRelayClient, type RelayTransport } from "./relayClient";
import { relayConfiguration, testLedger } from "./relayFixtures";
import { createRelayOwnerSecret } from "./relaySecrets";

export const MINUTE = 60_000;

interface HomeBinding {
  revision: number;
  state: "pending" | "registered" | "revoked";
  expiresAtMs: number;
}

/** What a home server keeps for one account. */
export class TestHomeServer {
  readonly bindings = new Map<string, HomeBinding>();
  /**
   * Looked up by eventId alone, whatever binding the request names; the map below answers
   * resolve-presented instead.
   */
  readonly events = new Map<string, object>();
  readonly presented = new Map<string, object>();
  readonly calls: RelayOperation[] = [];
  /**
   * An operation listed here fails until the test takes it out again, and its calls are still
   * recorded.
   */
  readonly fails = new Set<RelayOperation>();
  /** How long a grant lasts. */
  lasts = 60 * MINUTE;
  /**
   * Decides whether grants carry notificationIdentityProtocol 1, without which an authorization
   * offers no localFcmIdentifier.
   */
  identityProtocol = true;
  /** The sign-in has been refused. */
  isExpired = false;
  /** Comes before each answer. */
  before = async (_operation: RelayOperation): Promise<void> => undefined;

  readonly port: NotificationRelaySessionPort = {
    isExpired: () => this.isExpired,
    post: async (operation, body, signal, started) => {
      // A call that is aborted beforehand leaves no trace in calls.
      if (signal?.aborted) throw new CoreError("REQUEST_CANCELLED", "");
      this.calls.push(operation);
      const reply = this.before(operation).then(() => this.#answer(operation, body as never));
      // The promise given to started fulfils even when the answer fails, so whoever tracks it sees
      // only that the work has ended. The failure itself reaches the caller through reply.
      started?.(
        reply.then(
          () => undefined,
          () => undefined,
        ),
      );
      const answer = await reply;
      // An abort during the wait rejects the caller although the answer was worked out and the
      // bindings may have changed, as when a reply is lost on its way.
      if (signal?.aborted) throw new CoreError("REQUEST_CANCELLED", "");
      return answer;
    },
  };

  get registered(): string[] {
    return [...this.bindings]
      .filter(([, { state }]) => state === "registered")
      .map(([id, { revision }]) => `${id}.${revision}`);
  }

  #answer(
    operation: RelayOperation,
    body: RelayGrantRequest & { receipt: string; eventId: string },
  ): unknown {
    // Runs inside a then callback, so what is thrown here becomes a rejection of reply.
    if (this.fails.has(operation)) throw new CoreError("NETWORK_ERROR", "away");
    const { bindingId } = body;
    const binding = this.bindings.get(bindingId);
    switch (operation) {
      case "grant": {
        // An unknown binding counts as revision 0: the first grant must expect 0 and gets 1.
        // Expecting 0 again is then a conflict, since 1 is stored.
        if ((binding?.revision ?? 0) !== body.expectedRevision) throw refusal(409, "CONFLICT");
        const revision = body.expectedRevision + 1;
        const expiresAtMs = Date.now() + this.lasts;
        // The new entry replaces a registered one as well. It stays pending until confirmed, and a
        // receipt for the former revision no longer matches.
        this.bindings.set(bindingId, { revision, state: "pending", expiresAtMs });
        const grant = JSON.stringify({ bindingId, revision, expiresAtMs });
        return {
          grant,
          revision,
          expiresAtMs,
          ...(this.identityProtocol && { notificationIdentityProtocol: 1 }),
        };
      }
      case "confirm": {
        const granted = JSON.parse(body.receipt) as HomeBinding & { bindingId: string };
        const known = this.bindings.get(granted.bindingId);
        // Covers an unknown binding too, whose revision is undefined and so differs from the
        // granted one.
        if (known?.revision !== granted.revision) throw refusal(409, "CONFLICT");
        known.state = "registered";
        return { ...granted, state: "registered" };
      }
      case "status":
        if (!binding) throw refusal(404, "PUSH_RELAY_NOT_FOUND");
        return { bindingId, ...binding };
      case "revoke":
        // The entry stays with its revision, so a later grant must still expect that number.
        // Unknown bindings get the same answer.
        if (binding) binding.state = "revoked";
        return { revoked: true, relay: "pending" };
      default: {
        const events = operation === "resolve-presented" ? this.presented : this.events;
        const found = events.get(body.eventId);
        if (!found) throw refusal(404, "PUSH_RELAY_NOT_FOUND");
        return found;
      }
    }
  }
}

const refusal = (status: number, serverCode: string) =>
  new CoreError("HTTP_ERROR", serverCode, { status, serverCode });

/** The relay: which bindings it would push to, and with which token. */
export class TestRelay {
  /**
   * The key is the binding id with its revision, so two revisions of one binding can each hold a
   * token until one is revoked.
   */
  readonly tokens = new Map<string, string>();
  isAway = false;
  revokes = true;
  /** Comes before each answer. */
  before = async (): Promise<void> => undefined;
  /** A push to test deliveries was asked for. */
  onProbe = (_request: { bindingId: string; revision: number; probeId: string }): void => undefined;
  /** What a home server has granted. */
  readGrant = (grant: string): RelayBindingName & { expiresAtMs: number } => JSON.parse(grant);
  readonly transport: RelayTransport = async (url, { body, signal }) => {
    await this.before();
    // Tested after before has been awaited, so a test can hold a request there and take the relay
    // away meanwhile. A TypeError is how fetch reports a failed network.
    if (this.isAway) throw new TypeError("Network request failed");
    signal.throwIfAborted();
    const request = JSON.parse(body);
    if (url.endsWith("/v1/bindings")) {
      const granted = this.readGrant(request.grant);
      this.tokens.set(`${granted.bindingId}.${granted.revision}`, request.token);
      // The grant itself serves as receipt, which is why confirm can parse it.
      return Response.json({ ...granted, receipt: request.grant });
    }
    if (url.endsWith("/v1/revoke-device")) {
      if (!this.revokes) return Response.json({ revoked: false });
      // Revoking the same revision twice finds no token the second time and answers 404 with
      // revoked false. With revokes switched off the token stays and the status is 200.
      const isKnown = this.tokens.delete(`${request.bindingId}.${request.revision}`);
      return Response.json({ revoked: isKnown }, { status: isKnown ? 200 : 404 });
    }
    // Any other address counts as a probe. The push is delivered before the relay answers, so a
    // listener can hear it before the sender learns that it was accepted.
    this.onProbe(request);
    return Response.json({ state: "accepted" });
  };
}

/** A phone with a push service, and the app's relay session on it; timers and clock are faked together. */
export class RelayPhone {
  readonly relay = new TestRelay();
  readonly ledger = testLedger();
  readonly views: RelaySessionView[] = [];
  token = "token-of-the-phone";
  isAllowed = true;
  getsPushes = true;
  readonly listeners = new Set<{ onToken: (raw: unknown) => void; onInvalid: () => void }>();
  /**
   * Drawn once for each phone, so sessions started later on it report the same installation.
   */
  readonly #installation = randomUUID();
  readonly provider: ConfiguredPushProvider;
  session: NativeRelaySession;

  constructor() {
    this.provider = {
      availability: "configured",
      platform: "android",
      provider: "fcm",
      appId: relayConfiguration.appId,
      environment: relayConfiguration.environment,
      readToken: async () => this.rawToken(),
      subscribe: (onToken, onInvalid) => {
        const listener = { onToken, onInvalid };
        this.listeners.add(listener);
        return { remove: () => void this.listeners.delete(listener) };
      },
      subscribeHealthProbe: (listener) => {
        // Takes the place of the relay's former handler, so only the latest subscriber hears
        // probes. With getsPushes off the relay still accepts the probe, but nothing arrives.
        this.relay.onProbe = ({ bindingId, revision, probeId }) => {
          const probe = { schemaVersion: 1, kind: "velmar-relay-probe" };
          const data = { ...probe, bindingId, revision, probeId };
          const request = { trigger: { type: "push" }, content: { data } };
          if (this.getsPushes) listener({ request });
        };
        return { remove: () => undefined };
      },
    };
    this.session = this.start();
  }

  /** The app starts: what is stored stays. */
  start(change: Partial<RelaySessionOptions> = {}): NativeRelaySession {
    // A further start shares the ledger, provider and installation with the session before it,
    // which is not ended here. The change is spread last and so wins over the options above it.
    this.session = new NativeRelaySession({
      central: createNativeRelayClient(relayConfiguration, this.relay.transport),
      persistence: this.ledger.persistence,
      provider: this.provider,
      installationId: async () => this.#installation,
      permission: async () => this.isAllowed,
      randomUUID,
      // 32 bytes are 256 bits: 42 digits of 6 bits and one more for the remaining 4, so 43
      // characters.
      ownerSecret: () => createRelayOwnerSecret(randomBytes),
      hashToken: this.ledger.secrets.digest,
      changed: (view) => this.views.push(view),
      ...change,
    });
    this.session.setForeground(true);
    return this.session;
  }

  rawToken(token = this.token) {
    return { provider: "fcm", kind: "fcm-registration-token", token };
  }

  /** The push service gives the phone a new token. */
  changeToken(token: string): void {
    // Stored before the listeners are told, so that a readToken caused by the event gives the same
    // token.
    this.token = token;
    for (const { onToken } of this.listeners) onToken(this.rawToken());
  }

  get phase() {
    return this.session.view.phase;
  }

  /** The tokens that the relay would push to. */
  get pushedTo(): string[] {
    return [...this.relay.tokens.values()];
  }
}

export function signIn(
  home: TestHomeServer,
  userId: string,
  change: Partial<RelaySyncInput> = {},
): RelaySyncInput {
  const scope = createAccountScope({
    serverOrigin: "https://chat.example",
    instanceId: "11111111-1111-4111-8111-111111111111",
    userId,
  });
  // Only the one method is there, and the cast hides that from the compiler; code that calls
  // another method of the client needs it added here.
  const api = { captureNotificationRelaySession: () => home.port } as unknown as ApiClient;
  return { api, scope, generation: 1, enabled: true, resumeExistingBinding: false, ...change };
}

/**
 * Runs the timers due in that span and lets promises settle between them. With 0 the clock stands
 * still and only work that is already due goes on.
 */
export const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
