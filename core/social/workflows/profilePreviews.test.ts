import { expect, it } from "vitest";
import type { AccountProfile } from "../../api/accountRecords";
import type { SessionController } from "../../session/SessionController";
import { groupDetails } from "../groupFixtures";
import type { GroupDetails } from "../groupRecords";
import { nativeProfilePreview } from "./ProfilePreviewCache";
import {
  readNativeAccountProfile,
  readNativeGroupProfile,
  rememberGroupProfile,
} from "./profilePreviews";

function create() {
  const snapshot = {
    generation: 1,
    groupsRevision: 0,
    contactsRevision: 0,
    recoveryRevision: 0,
    scope: { scopeKey: "s" },
  };
  const answers: ((details: GroupDetails) => void)[] = [];
  const getGroupDetails = () => new Promise<GroupDetails>((resolve) => answers.push(resolve));
  const session = { snapshot, getGroupDetails } as unknown as SessionController;
  return { snapshot, session, answers };
}

it("reads a group once for everybody who asks", async () => {
  const { session, answers } = create();
  const reads = [readNativeGroupProfile(session, "g"), readNativeGroupProfile(session, "g")];
  expect(answers).toHaveLength(1);
  answers[0]?.(groupDetails());
  expect(await Promise.all(reads)).toEqual([groupDetails(), groupDetails()]);
  expect(nativeProfilePreview(session).groups.get("g")).toEqual(groupDetails());
  void readNativeGroupProfile(session, "g");
  expect(answers).toHaveLength(2);
});

it("drops what a change or another sign-in has overtaken", async () => {
  const { session, snapshot, answers } = create();
  const changed = readNativeGroupProfile(session, "g");
  snapshot.groupsRevision += 1;
  const fresh = readNativeGroupProfile(session, "g");
  answers[0]?.(groupDetails());
  await expect(changed).rejects.toThrow("群资料已变化，请重新读取。");
  expect(nativeProfilePreview(session).groups.size).toBe(0);
  snapshot.generation += 1;
  answers[1]?.(groupDetails());
  await expect(fresh).rejects.toThrow("资料读取已失效。");
  expect(nativeProfilePreview(session).groups.size).toBe(0);
});

it("keeps 80 groups, and lets the first one go first", () => {
  const { session } = create();
  const remember = (index: number) =>
    rememberGroupProfile(session, groupDetails("member", { id: `g${index}` }));
  for (let index = 0; index < 80; index += 1) remember(index);
  remember(0);
  remember(80);
  const { groups } = nativeProfilePreview(session);
  expect([groups.size, groups.has("g0"), groups.has("g1")]).toEqual([80, false, true]);
});

it("never puts an old name back over a saved one", async () => {
  const { session } = create();
  const profile = (displayName: string): AccountProfile => ({
    user: {
      id: "1",
      username: "anna_1",
      displayName,
      openImUserId: "me",
    } as AccountProfile["user"],
  });
  let answer = (_profile: AccountProfile) => {};
  let reads = 0;
  const api = {
    getAccountProfile: () => {
      reads += 1;
      return new Promise<AccountProfile>((resolve) => {
        answer = resolve;
      });
    },
  };
  const reading = readNativeAccountProfile(api, session);
  expect(readNativeAccountProfile(api, session)).toBe(reading);
  nativeProfilePreview(session).profile = profile("New");
  answer(profile("Old"));
  expect(await reading).toEqual(profile("New"));
  expect([reads, nativeProfilePreview(session).profile]).toEqual([1, profile("New")]);
});
