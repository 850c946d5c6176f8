import { beforeEach, describe, expect, it } from "vitest";
import { CoreError, toCoreError } from "../../../core/kernel/CoreError";
import type { PersistedGroupJoin } from "../../../core/session/state/groupJoinJournal";
import type { GroupMutationState } from "../../../core/session/state/groupReceipts";
import type { GroupOperationRequest } from "../../../core/social/groupAdmission";
import type { GroupWorkflowPort } from "./groupOperationCalls";
import { NativeGroupWorkflowStore } from "./NativeGroupWorkflowStore";

type State = Exclude<GroupMutationState["state"], "idle">;

/** A session that is told how its operations end. */
class FakeSession {
  phase = "ready";
  generation = 1;
  scopeKey = "scope";
  readonly sent: string[] = [];
  readonly states = new Map<string, GroupMutationState>();
  readonly exits = new Map<string, string>();
  joins: PersistedGroupJoin[] = [];
  readonly #running = new Map<string, (end: State | Error) => void>();

  get snapshot() {
    return { phase: this.phase, generation: this.generation, scope: { scopeKey: this.scopeKey } };
  }

  getGroupMutationState = (groupId: string): GroupMutationState =>
    this.states.get(groupId) ?? { state: "idle" };
  getGroupExitState = (groupId: string) => ({ state: this.exits.get(groupId) ?? "idle" });
  getPendingGroupJoins = () => this.joins;

  #submit =
    (kind: GroupOperationRequest["kind"]) =>
    ({ groupId, clientOperationId }: { groupId: string; clientOperationId: string }) => {
      this.sent.push(clientOperationId);
      this.states.set(groupId, { state: "pending", clientOperationId, kind });
      return new Promise<void>((resolve, reject) => {
        this.#running.set(clientOperationId, (end) => {
          const state = end instanceof Error ? "uncertain" : end;
          this.states.set(groupId, { state, clientOperationId, kind });
          if (end instanceof Error) reject(end);
          else resolve();
        });
      });
    };

  setGroupMute = this.#submit("group-mute");
  updateGroupInfo = this.#submit("update-info");
  requestJoinGroup = this.#submit("join");

  async end(operationId: string, state: State | Error): Promise<void> {
    this.#running.get(operationId)?.(state);
    await settled();
  }

  reconcile: State | Error = "confirmed";
  reconcileGroupMutation = async ({ clientOperationId }: { clientOperationId: string }) => {
    if (this.reconcile instanceof Error) throw this.reconcile;
    return { state: this.reconcile, clientOperationId, details: {}, members: [] };
  };

  forgetFailure: Error | undefined;
  forgetGroupJoin = async (groupId: string) => {
    if (this.forgetFailure) {
      const known = this.states.get(groupId);
      if (known && known.state !== "idle")
        this.states.set(groupId, { ...known, state: "uncertain" });
      throw this.forgetFailure;
    }
    this.states.delete(groupId);
  };
}

const settled = () => new Promise((resolve) => setTimeout(resolve));

const mute = (clientOperationId: string, groupId = "g"): GroupOperationRequest => ({
  kind: "group-mute",
  input: { groupId, clientOperationId, muted: true },
});

let session: FakeSession;
let store: NativeGroupWorkflowStore;
beforeEach(() => {
  session = new FakeSession();
  store = new NativeGroupWorkflowStore(session as unknown as GroupWorkflowPort);
});
const record = (groupId = "g") => store.management.get(groupId).operation;

describe("an operation", () => {
  it("runs alone in its group", async () => {
    const first = store.run(mute("1"), "Mute", "Anna");
    expect(await store.run(mute("2"), "Mute")).toBe(false);
    const elsewhere = store.run(mute("3", "h"), "Mute");
    expect([session.sent, store.busy("g"), record()?.state]).toEqual([["1", "3"], true, "pending"]);
    await session.end("1", "confirmed");
    await session.end("3", "unconfirmed");
    expect([await first, await elsewhere, store.busy("g")]).toEqual([true, false, false]);
    expect(record()).toMatchObject({ state: "confirmed", label: "Mute", targetName: "Anna" });
  });

  it("that failed stays to be checked, and blocks its group while its outcome is open", async () => {
    const failure = new CoreError("IM_FAILURE", "lost");
    const running = store.run(mute("1"), "Mute");
    await session.end("1", failure);
    const failed = record();
    expect([await running, failed?.state, failed?.error]).toEqual([false, "uncertain", "lost"]);
    expect(failed && store.failure(failed)).toEqual({ cause: failure });
    expect([store.blocked("g"), await store.run(mute("2"), "Mute")]).toEqual([true, false]);

    session.reconcile = new CoreError("NETWORK_ERROR", "offline");
    await store.check("g");
    expect([failed?.state, failed?.error]).toEqual(["uncertain", "offline"]);
    session.reconcile = "confirmed";
    session.states.set("g", { state: "confirmed", clientOperationId: "1", kind: "group-mute" });
    await store.check("g");
    expect([failed?.state, failed?.error, store.blocked("g")]).toEqual(["confirmed", "", false]);
  });

  it("that may have happened is not over when the server refuses to be asked about it", async () => {
    const refusal = toCoreError({ code: 17005, message: "RATE_LIMITED" });
    void store.run(mute("1"), "Mute");
    await session.end("1", refusal);
    const open = record();
    expect(open && store.isRefused(open)).toBe(false);
    session.reconcile = refusal;
    await store.check("g");
    expect([open && store.isRefused(open), store.blocked("g")]).toEqual([false, true]);
  });

  it("is unconfirmed when the session knows nothing of it", async () => {
    const running = store.run(mute("1"), "Mute");
    await session.end("1", "confirmed");
    expect(await running).toBe(true);
    const again = store.run(mute("2"), "Mute");
    void session.end("2", "confirmed");
    session.states.set("g", { state: "confirmed", clientOperationId: "x", kind: "group-mute" });
    expect([await again, record()?.state]).toEqual([false, "unconfirmed"]);
  });

  it("waits for a group that is being left, and for a session that is ready", async () => {
    session.exits.set("g", "pending");
    expect(await store.run(mute("1"), "Mute")).toBe(false);
    session.exits.clear();
    session.phase = "reconnecting";
    expect(await store.run(mute("1"), "Mute")).toBe(false);
    expect([session.sent, store.blocked(""), store.blocked("g")]).toEqual([[], true, false]);
  });

  it("writes nothing into the next sign-in", async () => {
    const running = store.run(mute("1"), "Mute");
    const revision = store.getSnapshot();
    session.generation = 2;
    await session.end("1", "confirmed");
    expect([await running, record()?.state, store.getSnapshot()]).toEqual([
      false,
      "pending",
      revision,
    ]);
  });
});

describe("switches", () => {
  const flip = (key: "groupMute" | "hideMemberList" | "disableGroupFriendRequests", id: string) =>
    store.saveSetting(
      key,
      true,
      { groupId: "g", groupCreatedAtMs: 1, clientOperationId: id },
      "Switch",
    );

  it("are sent one after another", async () => {
    const results = [flip("groupMute", "1"), flip("hideMemberList", "2")];
    expect(await flip("groupMute", "3")).toBe(false);
    expect(await store.run(mute("4"), "Mute")).toBe(false);
    expect(session.sent).toEqual(["1"]);
    await session.end("1", "confirmed");
    expect(session.sent).toEqual(["1", "2"]);
    expect([store.savingSettings("g", "groupMute"), store.savingSettings("g")]).toEqual([
      false,
      true,
    ]);
    results.push(flip("groupMute", "5"));
    await session.end("2", "confirmed");
    await session.end("5", "confirmed");
    expect(await Promise.all(results)).toEqual([true, true, true]);
    expect([store.savingSettings("g"), store.busy("g")]).toEqual([false, false]);
  });

  it("stop behind the first that failed", async () => {
    const results = [
      flip("groupMute", "1"),
      flip("hideMemberList", "2"),
      flip("disableGroupFriendRequests", "3"),
    ];
    await session.end("1", "unconfirmed");
    expect(await Promise.all(results)).toEqual([false, false, false]);
    expect([session.sent, store.busy("g")]).toEqual([["1"], false]);
  });

  it("wait for an operation of their group", async () => {
    const running = store.run(mute("1"), "Mute");
    expect(await flip("hideMemberList", "2")).toBe(false);
    await session.end("1", "confirmed");
    await running;
    expect(session.sent).toEqual(["1"]);
  });
});

describe("a join whose outcome is open", () => {
  const join = (groupId: string): PersistedGroupJoin => ({
    version: 1,
    scopeKey: "scope",
    applicantUserId: "me",
    request: { groupId, clientOperationId: `join-${groupId}`, message: "Hi", groupCreatedAtMs: 1 },
    groupName: "Town hall",
    startedAtMs: 1,
  });
  const settle = (state: State) =>
    session.states.set("g", { state, clientOperationId: "join-g", kind: "join" });

  beforeEach(() => {
    store.admission.get("typed").message = "mine";
    session.joins = [join("g"), join("typed"), { ...join("foreign"), scopeKey: "other" }];
    settle("uncertain");
    store.hydratePendingJoins();
    store.hydratePendingJoins();
  });

  it("comes back after a restart", () => {
    expect(store.getSnapshot()).toBe(1);
    expect(record()).toMatchObject({
      state: "uncertain",
      label: "加入群聊",
      targetName: "Town hall",
    });
    expect(store.admission.get("g")).toMatchObject({ message: "Hi", joinOperationId: "join-g" });
    expect([store.admission.targetId, record("typed"), record("foreign")]).toEqual([
      "g",
      undefined,
      undefined,
    ]);
    expect(store.blocked("g")).toBe(true);
  });

  it("gives way to a new one when it never went out", async () => {
    session.reconcile = "unconfirmed";
    await store.check("g");
    settle("unconfirmed");
    expect(store.blocked("g")).toBe(true);
    // The page binds its draft to the new request before it is sent.
    store.admission.get("g").joinOperationId = "again";
    const input = { ...join("g").request, clientOperationId: "again" };
    const running = store.run({ kind: "join", input }, "Join");
    await session.end("again", "confirmed");
    expect(await running).toBe(true);
  });

  it("is found when an invitation's card has left it behind", async () => {
    session.reconcile = "unconfirmed";
    await store.check("g");
    const fromCard = { ...join("g").request, clientOperationId: "card" };
    session.joins = [{ ...join("g"), request: fromCard }];
    store.hydratePendingJoins();
    expect(record()).toMatchObject({ state: "uncertain", request: { input: fromCard } });
    expect(store.admission.get("g")).toMatchObject({ joinOperationId: "card" });
  });

  it("can be given up once it is known to have had no effect", async () => {
    expect(await store.continueJoin("g", "join-g")).toBe(false);
    session.reconcile = "unconfirmed";
    await store.check("g");
    expect(await store.continueJoin("g", "join-g")).toBe(false);
    settle("unconfirmed");
    expect(await store.continueJoin("g", "other")).toBe(false);

    session.forgetFailure = new CoreError("CLEANUP_FAILED", "kept");
    expect(await store.continueJoin("g", "join-g")).toBe(false);
    expect(record()).toMatchObject({ state: "uncertain", error: "kept" });
    await store.check("g");
    settle("unconfirmed");
    session.forgetFailure = undefined;
    expect(await store.continueJoin("g", "join-g")).toBe(true);
    expect([record(), store.admission.get("g").joinOperationId, store.blocked("g")]).toEqual([
      undefined,
      undefined,
      false,
    ]);
  });
});

it("lives as long as a screen holds it", async () => {
  const detach = store.attach();
  detach();
  const detachAgain = store.attach();
  await settled();
  expect(store.current()).toBe(true);
  detachAgain();
  await settled();
  expect(store.current()).toBe(false);
});
