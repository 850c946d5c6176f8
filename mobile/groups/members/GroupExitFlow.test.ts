/*
 * Exercises the exit flow against a test service, with Ann as the group's owner and Ben as a
 * member. A test opens a page record that the flow reads through a getter, begins an exit, and
 * confirms or cancels the question it gets. It then waits for the idle phase and looks at the
 * failure, the session's receipt and the calls that would leave the page. Replaced methods on
 * Ben's side stand for a lost answer and an interrupted reading.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { CoreError } from "../../../core/kernel/CoreError";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { createTestService, type TestService } from "../../../e2e/testService";
import { befriend, type Person, signUp } from "../../im/peopleFixtures";
import { GroupExitFlow, type GroupExitPage, type GroupExitQuestion } from "./GroupExitFlow";

let service: TestService;
let ann: Person;
let ben: Person;
let group: GroupDetails;

beforeEach(async () => {
  service = createTestService();
  [ann, ben] = await Promise.all([signUp(service, "Ann"), signUp(service, "Ben")]);
  await befriend(ann, ben);
  group = await create("Hiking");
});
afterEach(async () => {
  await Promise.all([ann, ben].map(({ session }) => session.logout()));
  await service.close();
});

/** Ann makes a group with Ben, as Ben reads it. */
async function create(name: string): Promise<GroupDetails> {
  const { id } = await ann.session.createGroup({
    clientRequestId: crypto.randomUUID(),
    name,
    memberUserIds: [ben.id],
  });
  // Ben's session may not know the group yet, so the reading is tried again until it succeeds. It
  // carries Ben's own membership, which is why Ann's page later needs a reading of hers.
  return vi.waitFor(() => ben.session.getGroupDetails(id));
}

/** The group's page on somebody's phone. */
function open({ session, id }: Person, details = group) {
  const { scope, generation } = session.snapshot;
  const questions: GroupExitQuestion[] = [];
  const left = vi.fn();
  const page: { -readonly [Key in keyof GroupExitPage]: GroupExitPage[Key] } = {
    session,
    groupId: details.id,
    scopeKey: scope?.scopeKey,
    generation,
    active: true,
    ready: true,
    disabled: false,
    selfUserId: id,
    details,
    detailsCurrent: true,
    ask: (question) => {
      questions.push(question);
      return () => undefined;
    },
    returnAfterGroupExit: left,
  };
  const flow = new GroupExitFlow(() => page);
  // Returns the newest question so far. A refused begin puts none, so the result is then an
  // earlier question, or undefined where there was none.
  const begin = async (operationId?: string) => {
    await flow.begin(operationId, () => crypto.randomUUID());
    return questions.at(-1);
  };
  // A confirm moves the phase to validating before its first await, so waiting for idle right
  // after it cannot succeed too early.
  const settled = () => vi.waitFor(() => expect(flow.getSnapshot().phase).toBe("idle"));
  return { page, flow, begin, settled, left };
}

it("a member leaves and the owner dismisses, each after a question", async () => {
  const bens = open(ben);
  const question = await bens.begin();
  expect(question).toMatchObject({ action: "quit", name: "Hiking" });
  question?.cancel();
  expect(bens.flow.getSnapshot()).toMatchObject({ phase: "idle", failure: undefined });
  // The cancel ended the attempt, so this late confirm finds another state and sends nothing.
  question?.confirm();
  await bens.settled();
  expect(bens.left).not.toHaveBeenCalled();

  (await bens.begin())?.confirm();
  await bens.settled();
  expect(bens.left).toHaveBeenCalledWith(group.id);

  const anns = open(ann, await vi.waitFor(() => ann.session.getGroupDetails(group.id)));
  const last = await anns.begin();
  expect(last?.action).toBe("dismiss");
  last?.confirm();
  await anns.settled();
  expect(anns.left).toHaveBeenCalledOnce();
});

it("a confirmation is for the group as it was, whatever happens in other groups", async () => {
  const { begin, settled, flow, left } = open(ben);
  const rename = ({ id, createdAtMs }: GroupDetails) =>
    ann.session.updateGroupInfo({
      groupId: id,
      groupCreatedAtMs: createdAtMs,
      clientOperationId: crypto.randomUUID(),
      name: "Boats",
    });
  const question = await begin();
  const { groupsRevision } = ben.session.snapshot;
  await rename(group);
  // The rename must have reached Ben's session first; the second reading then says Boats where the
  // question said Hiking.
  await ben.until((snapshot) => snapshot.groupsRevision > groupsRevision);
  question?.confirm();
  await settled();
  expect(flow.getSnapshot().failure?.kind).toBe("changed");
  expect(ben.session.getGroupExitState(group.id).state).toBe("idle");

  const other = await create("Chess");
  const fresh = open(ben, await vi.waitFor(() => ben.session.getGroupDetails(group.id)));
  const second = await fresh.begin();
  await rename(other);
  second?.confirm();
  await fresh.settled();
  expect([left.mock.calls, fresh.left.mock.calls]).toEqual([[], [[group.id]]]);
});

it("an answer that is lost leaves the request to be checked, not sent again", async () => {
  const { begin, settled, flow, left } = open(ben);
  const quit = ben.im.quitGroup.bind(ben.im);
  // The service carries out the quit and Ben's side still gets an error, so the outcome stays open
  // for him.
  ben.im.quitGroup = async (id) => {
    await quit(id);
    throw new CoreError("NETWORK_ERROR", "网络连接失败。");
  };
  (await begin())?.confirm();
  await settled();
  expect(flow.getSnapshot().failure?.kind).toBe("unconfirmed");
  const receipt = ben.session.getGroupExitState(group.id);
  expect(receipt.state).toBe("uncertain");
  if (receipt.state === "idle") return;
  // The id matches the receipt, yet begin refuses while the outcome is open. Had it asked again,
  // the phase would be confirming.
  await begin(receipt.request.clientOperationId);
  expect(flow.getSnapshot().phase).toBe("idle");

  await vi.waitFor(async () => {
    await flow.check();
    expect(left).toHaveBeenCalledOnce();
  });
  expect(flow.getSnapshot().checking).toBe(false);
});

it("a connection that was lost and found while nobody drew the page leaves no dead button", async () => {
  const { page, begin, settled, flow } = open(ben);
  page.detailsCurrent = false;
  const read = ben.session.getGroupDetails.bind(ben.session);
  // The page stops being ready and recovers within one reading. The flow observes the gap, so
  // begin must drop the attempt although the page looks ready again when it resumes.
  ben.session.getGroupDetails = async (id) => {
    const details = await read(id);
    page.ready = false;
    flow.observe();
    page.ready = true;
    return details;
  };
  expect(await begin()).toBeUndefined();
  await settled();
  expect(flow.getSnapshot().failure).toBeUndefined();
});
