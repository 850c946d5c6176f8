import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { SessionController } from "../../../core/session/SessionController";
import { groupDetails, groupMember } from "../../../core/social/groupFixtures";
import { PERMANENT_GROUP_MUTE_END_MS } from "../../../core/social/groupMembers";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { GroupDetailsReader } from "./GroupDetailsReader";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function create(groupId = "g") {
  const snapshot = {
    generation: 1,
    groupsRevision: 0,
    recoveryRevision: 0,
    scope: { scopeKey: "s" },
  };
  const answers: ((answer: GroupDetails | Error) => void)[] = [];
  const getGroupDetails = () =>
    new Promise<GroupDetails>((resolve, reject) =>
      answers.push((answer) => (answer instanceof Error ? reject(answer) : resolve(answer))),
    );
  const session = { snapshot, getGroupDetails } as unknown as SessionController;
  const reader = new GroupDetailsReader(session, groupId, () => true);
  const answer = async (index: number, details: GroupDetails | Error) => {
    answers[index]?.(details);
    await vi.advanceTimersByTimeAsync(0);
  };
  return { reader, snapshot, answers, answer };
}

it("counts only what was read for the present circumstances", async () => {
  const { reader, snapshot, answer } = create();
  const leave = reader.enter("a", true);
  expect([reader.getSnapshot().loading, reader.isFresh("a")]).toEqual([true, false]);
  leave();
  snapshot.groupsRevision = 1;
  reader.enter("b", true);
  await answer(0, groupDetails("owner"));
  expect(reader.getSnapshot()).toMatchObject({ loading: true, details: undefined });
  await answer(1, groupDetails("admin"));
  expect(reader.getSnapshot()).toMatchObject({ loading: false, details: groupDetails("admin") });
  expect([reader.isFresh("b"), reader.isFresh("a")]).toEqual([true, false]);
  expect(await reader.refresh("a")).toBeUndefined();
});

it("keeps the reason of a failure until it reads again", async () => {
  const { reader, answer } = create();
  reader.enter("a", true);
  const cause = new Error("lost");
  await answer(0, cause);
  expect(reader.getSnapshot()).toMatchObject({ loading: false, failure: { readFor: "a", cause } });
  void reader.refresh("a");
  expect(reader.getSnapshot().failure).toBeUndefined();
});

it("reads nothing without a group, or while it may not", () => {
  for (const [groupId, isReadable] of [
    ["", true],
    ["g", false],
  ] as const) {
    const { reader, answers } = create(groupId);
    reader.enter("a", isReadable);
    expect([answers.length, reader.getSnapshot().loading]).toEqual([0, false]);
  }
});

it.each([
  [5000, 5010, true],
  [PERMANENT_GROUP_MUTE_END_MS, 10_000, false],
  [-1, 10_000, false],
])("reads again when the own mute ends after %s ms", async (muteMs, waitMs, reads) => {
  const { reader, answers, answer } = create();
  reader.enter("a", true);
  const isPermanent = muteMs === PERMANENT_GROUP_MUTE_END_MS;
  const muteUntilMs = isPermanent ? muteMs : Date.now() + muteMs;
  await answer(0, groupDetails("member", { selfMember: groupMember({ muteUntilMs }) }));
  await vi.advanceTimersByTimeAsync(waitMs - 1);
  expect(answers).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(answers).toHaveLength(reads ? 2 : 1);
});
