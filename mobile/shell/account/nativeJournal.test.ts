import { randomUUID } from "node:crypto";
import { beforeEach, describe, expect, it } from "vitest";
import { createAccountScope } from "../../../core/kernel/accountScope";
import {
  MAX_PENDING_GROUP_JOINS,
  type PersistedGroupJoin,
} from "../../../core/session/state/groupJoinJournal";
import { sha256Hex } from "../rootFixtures";
import { createNativeGroupJoinJournal } from "./nativeGroupJoinJournal";

const scope = createAccountScope({
  serverOrigin: "https://chat.example",
  instanceId: "00000000-0000-4000-8000-000000000000",
  userId: "ann",
});

function join(groupId: string, message = "Hi"): PersistedGroupJoin {
  return {
    version: 1,
    scopeKey: scope.scopeKey,
    applicantUserId: "ann",
    request: { groupId, clientOperationId: randomUUID(), message, groupCreatedAtMs: 1 },
    groupName: groupId,
    startedAtMs: 1,
  };
}

/** Storage of a phone whose program can end at any call. */
class CrashingStorage {
  readonly texts: Map<string, string>;
  callsLeft = Number.POSITIVE_INFINITY;

  constructor(texts: Iterable<[string, string]> = []) {
    this.texts = new Map(texts);
  }

  readonly get = async (key: string) => this.texts.get(key) ?? null;
  readonly set = async (key: string, text: string) => {
    this.#call();
    this.texts.set(key, text);
  };
  readonly remove = async (key: string) => {
    this.#call();
    this.texts.delete(key);
  };

  #call(): void {
    if (this.callsLeft === 0) throw new Error("The program has ended");
    this.callsLeft -= 1;
  }
}

const open = (storage: CrashingStorage) =>
  createNativeGroupJoinJournal({ storage, sha256Hex, randomUuid: randomUUID });

let storage: CrashingStorage;
beforeEach(() => {
  storage = new CrashingStorage();
});

const groupsOf = (entries: readonly PersistedGroupJoin[]) =>
  entries.map(({ request }) => request.groupId);

describe("the journal of pending requests", () => {
  it("keeps one entry per target, in order, and frees the slots of settled ones", async () => {
    const journal = open(storage);
    const joins = Array.from({ length: MAX_PENDING_GROUP_JOINS }, (_, n) => join(`g${n}`));
    for (const entry of joins) await journal.save(scope, entry);
    await journal.save(scope, joins[0] as PersistedGroupJoin);
    await expect(journal.save(scope, join("g0"))).rejects.toThrow("尚未确认入群申请结果");
    await expect(journal.save(scope, join("more"))).rejects.toThrow("尚未确认入群申请结果");

    await journal.remove(scope, joins[3]?.request.clientOperationId ?? "");
    await journal.remove(scope, randomUUID());
    await journal.save(scope, join("more"));
    const groups = groupsOf(await open(storage).read(scope));
    expect(groups).toEqual([...joins.filter((_, n) => n !== 3).map((j) => j.groupName), "more"]);
  });

  it("reads long entries back unchanged, however characters fall on the chunks", async () => {
    const entry = join("g", "🦊é栎".repeat(200));
    await open(storage).save(scope, entry);
    expect(await open(storage).read(scope)).toEqual([entry]);
    expect(Math.max(...[...storage.texts.values()].map((text) => text.length))).toBe(500);
  });

  it("holds the old entries or the new ones wherever the program ends", async () => {
    const [first, second, third] = [join("g1"), join("g2"), join("g3", "long ".repeat(150))];
    for (const entry of [first, second]) await open(storage).save(scope, entry);
    const before = [...storage.texts];
    const cases = [
      { change: "save", run: () => open(storage).save(scope, third), after: ["g1", "g2", "g3"] },
      {
        change: "remove",
        run: () => open(storage).remove(scope, first.request.clientOperationId),
        after: ["g2"],
      },
      { change: "clear", run: () => open(storage).clear(scope), after: [] },
    ];
    for (const { change, run, after } of cases) {
      let hasFinished = false;
      for (let calls = 0; !hasFinished; calls += 1) {
        storage = new CrashingStorage(before);
        storage.callsLeft = calls;
        await run().catch(() => undefined);
        hasFinished = storage.callsLeft > 0;
        storage.callsLeft = Number.POSITIVE_INFINITY;

        const groups = groupsOf(await open(storage).read(scope));
        // A clear that has begun is finished by whoever looks next.
        const isOld = groups.length === 2 && (change !== "clear" || calls === 0);
        if (!isOld) expect(groups, `${change} after ${calls} calls`).toEqual(after);
        // Whatever no index names would stay for good.
        await open(storage).clear(scope);
        expect([...storage.texts.values()], `${change} after ${calls} calls`).toEqual(["[]"]);
      }
    }
  });

  it("refuses damaged entries until the account is cleared", async () => {
    await open(storage).save(scope, join("g"));
    const chunk = [...storage.texts.keys()].find((key) => key.endsWith(".0") && key.length > 110);
    storage.texts.set(chunk ?? "", "{}");
    await expect(open(storage).read(scope)).rejects.toMatchObject({ code: "INVALID_RESPONSE" });
    await open(storage).clear(scope);
    expect(await open(storage).read(scope)).toEqual([]);
  });
});
