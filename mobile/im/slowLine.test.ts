import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { OpenImTransport } from "../../core/openim/library/wire";
import { readSettled } from "../../core/social/groupReadRaces";
import type { GroupDetails } from "../../core/social/groupRecords";
import { createTestService, type TestService } from "../../e2e/testService";
import { createOpenImLibrary } from "../../platform/openim/createOpenImLibrary";
import { directTransport } from "../../server/im/service";
import { befriend, type Person, signUp } from "./peopleFixtures";

const ROUND_TRIP_MS = 300;
const STEP_MS = 10;

let service: TestService;
let ann: Person;
let ben: Person;
let cleo: Person;
let group: GroupDetails;
/** Nothing is slow while people get ready. */
let isSlow: boolean;

const halfWay = () =>
  isSlow ? new Promise<void>((resolve) => setTimeout(resolve, ROUND_TRIP_MS / 2)) : undefined;

beforeEach(async () => {
  isSlow = false;
  service = createTestService();
  const slow = {
    fetch: (async (...request) => {
      await halfWay();
      const response = await service.fetch(...request);
      await halfWay();
      return response;
    }) as typeof fetch,
    library: () => createOpenImLibrary({ transport: slowTransport(directTransport(service.hub)) }),
  };
  [ann, ben, cleo] = await Promise.all([
    signUp(slow, "Ann"),
    signUp(service, "Ben"),
    signUp(service, "Cleo"),
  ]);
  await befriend(ann, ben);
  await befriend(ben, cleo);
  await befriend(ann, cleo);
  group = await create(ann, "Hiking", [ben]);
});
afterEach(async () => {
  vi.useRealTimers();
  isSlow = false;
  await Promise.all([ann, ben, cleo].map((person) => person.session.logout()));
  await service.close();
});

function slowTransport(transport: OpenImTransport): OpenImTransport {
  const later =
    <Args extends unknown[]>(run: (...args: Args) => void) =>
    (...args: Args) =>
      void (isSlow ? setTimeout(run, ROUND_TRIP_MS / 2, ...args) : run(...args));
  return {
    connect(address, { onOpen, onFrame, onClose }) {
      const connection = transport.connect(address, {
        onOpen: later(onOpen),
        onFrame: later(onFrame),
        onClose: later(onClose),
      });
      return { send: later(connection.send), close: later(connection.close) };
    },
  };
}

async function create(owner: Person, name: string, members: Person[]): Promise<GroupDetails> {
  const { id } = await owner.session.createGroup({
    clientRequestId: crypto.randomUUID(),
    name,
    memberUserIds: members.map((member) => member.id),
  });
  return vi.waitFor(() => owner.session.getGroupDetails(id));
}

function slowDown(): void {
  vi.useFakeTimers({
    toFake: ["Date", "setTimeout", "clearTimeout", "setInterval", "clearInterval"],
  });
  isSlow = true;
}

/** Lets time pass until the task is done; gives how many round trips it took, one after another. */
async function roundTrips(task: Promise<unknown>): Promise<number> {
  let isDone = false;
  const done = () => {
    isDone = true;
  };
  task.then(done, done);
  const start = Date.now();
  for (;;) {
    for (let turn = 0; turn < 8; turn += 1) await new Promise(setImmediate);
    if (isDone) break;
    vi.advanceTimersByTime(STEP_MS);
  }
  await task;
  return Math.round((Date.now() - start) / ROUND_TRIP_MS);
}

const operation = () => ({ groupId: group.id, clientOperationId: crypto.randomUUID() });

async function mute() {
  const [found] = await ann.session.lookupGroupMembers({ groupId: group.id, userIds: [ben.id] });
  if (found?.state !== "member") throw new Error("Not a member");
  const target = { userId: ben.id, joinedAtMs: found.member.joinedAtMs };
  const t = Date.now();
  const r = ann.session.setGroupMemberMute({ ...operation(), ...target, mutedSeconds: 60 });
  await r;
  console.log("mute", Date.now() - t);
}
async function rename() {
  const t = Date.now();
  await ann.session.updateGroupInfo({ ...operation(), name: "Name" });
  console.log("rename", Date.now() - t);
}
async function accept() {
  const groupCreatedAtMs = group.createdAtMs;
  await cleo.session.requestJoinGroup({ ...operation(), groupCreatedAtMs, message: "May I?" });
  const { items } = await readSettled(() =>
    ann.session.listGroupApplications({
      direction: "incoming",
      groupId: group.id,
      status: "pending",
      limit: 10,
    }),
  );
  const [{ requestId = "", requestedAtMs } = { requestedAtMs: 0 }] = items;
  const application = { applicantUserId: cleo.id, requestId, requestedAtMs };
  const t = Date.now();
  await ann.session.respondGroupApplication({ ...operation(), application, decision: "accept" });
  console.log("accept", Date.now() - t);
}
async function join() {
  const other = await create(cleo, "Chess", [ben]);
  await cleo.session.updateGroupInfo({
    groupId: other.id,
    clientOperationId: crypto.randomUUID(),
    joinRule: "direct",
  });
  const t = Date.now();
  await ann.session.requestJoinGroup(
    {
      groupId: other.id,
      clientOperationId: crypto.randomUUID(),
      groupCreatedAtMs: other.createdAtMs,
      message: "",
    },
    () => true,
  );
  console.log("join", Date.now() - t);
}

it("errands", async () => {
  slowDown();
  for (const e of [mute, rename, accept, join]) {
    console.log(e.name, await roundTrips(e()));
  }
});
