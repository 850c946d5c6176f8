import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createReplyReference, type TextMessage } from "../../core/messages/chatMessage";
import type { ReplyReference } from "../../core/messages/replyReference";
import type { OpenImTransport } from "../../core/openim/library/wire";
import { readSettled } from "../../core/social/groupReadRaces";
import type { GroupDetails } from "../../core/social/groupRecords";
import { GroupMentionSearch } from "../../core/social/workflows/GroupMentionSearch";
import { createTestService, type TestService } from "../../e2e/testService";
import { createOpenImLibrary } from "../../platform/openim/createOpenImLibrary";
import { directTransport } from "../../server/im/service";
import { befriend, type Person, signUp } from "./peopleFixtures";

const ROUND_TRIP_MS = 300;
const STEP_MS = 10;
const TIMES = 20;

let service: TestService;
/** The one on the bad line. */
let ann: Person;
let ben: Person;
let cleo: Person;
let group: GroupDetails;
/** Ben's, open to all. */
let open: GroupDetails;
/** Ben's, with Ann in it. */
let noisy: GroupDetails;
/** Nothing is slow while people get ready. */
let isSlow: boolean;
/** How far the server's clock is ahead of everybody else's. */
let aheadMs: number;

beforeEach(async () => {
  isSlow = false;
  aheadMs = 0;
  vi.useFakeTimers({
    toFake: ["Date", "setTimeout", "clearTimeout", "setInterval", "clearInterval"],
  });
  service = createTestService({ now: () => Date.now() + aheadMs });
  const halfWay = () =>
    isSlow ? new Promise((resolve) => setTimeout(resolve, ROUND_TRIP_MS / 2)) : undefined;
  const badLine = {
    fetch: (async (...request) => {
      await halfWay();
      const response = await service.fetch(...request);
      await halfWay();
      return response;
    }) as typeof fetch,
    library: () => createOpenImLibrary({ transport: slowed(directTransport(service.hub)) }),
  };
  // Passwords take their time, whatever the clock says.
  ann = await signUp(badLine, "Ann");
  ben = await signUp(service, "Ben");
  cleo = await signUp(service, "Cleo");
  await roundTrips(makeGroups());
  isSlow = true;
});
afterEach(async () => {
  await roundTrips(Promise.all(sending.splice(0)));
  await roundTrips(Promise.all([ann, ben, cleo].map(({ session }) => session.logout())));
  vi.useRealTimers();
  await service.close();
});

async function makeGroups(): Promise<void> {
  await befriend(ann, ben);
  await befriend(ben, cleo);
  group = await create(ann, "Hiking", ben);
  open = await create(ben, "Chess", cleo);
  noisy = await create(ben, "Noisy", ann);
  await ben.session.updateGroupInfo({ ...operation(open), joinRule: "direct" });
}

async function create(owner: Person, name: string, member: Person): Promise<GroupDetails> {
  const input = { clientRequestId: crypto.randomUUID(), name, memberUserIds: [member.id] };
  const { id } = await owner.session.createGroup(input);
  return readSettled(() => owner.session.getGroupDetails(id));
}

function slowed(transport: OpenImTransport): OpenImTransport {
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

const operation = ({ id: groupId }: GroupDetails) => ({
  groupId,
  clientOperationId: crypto.randomUUID(),
});

/** Ann's device knows nothing of it yet. */
async function enterNewGroup() {
  const { id } = await create(ben, "New", ann);
  const recipient = { kind: "group" as const, id };
  const { id: conversationId } = await ann.session.openConversation(recipient);
  return { conversationId, recipient };
}

let count = 0;
const sending: Promise<unknown>[] = [];

/** What a person does in a group, each with what has to be there before. */
const ERRANDS = {
  async text() {
    count += 1;
    const text = `Hello ${count}`;
    const recipient = { kind: "group" as const, id: group.id };
    const { id: conversationId } = await ann.session.openConversation(recipient);
    return () => {
      sending.push(ann.session.sendText({ conversationId, recipient, text }));
      return ann.until(() => ann.texts().includes(text));
    };
  },
  async mute() {
    const [found] = await readSettled(() =>
      ann.session.lookupGroupMembers({ groupId: group.id, userIds: [ben.id] }),
    );
    if (found?.state !== "member") throw new Error("Not a member");
    const { joinedAtMs, muteUntilMs } = found.member;
    const mute = { userId: ben.id, joinedAtMs, mutedSeconds: muteUntilMs ? 0 : 600 };
    return () => ann.session.setGroupMemberMute({ ...operation(group), ...mute });
  },
  async rename() {
    count += 1;
    const name = `Hiking ${count}`;
    return () => ann.session.updateGroupInfo({ ...operation(group), name });
  },
  async accept() {
    const { createdAtMs: groupCreatedAtMs } = group;
    if ((await readSettled(() => cleo.session.getGroupDetails(group.id))).membership === "joined") {
      await cleo.session.quitGroup(group.id);
    }
    await cleo.session.requestJoinGroup({ ...operation(group), groupCreatedAtMs, message: "" });
    const pending = { direction: "incoming", groupId: group.id, status: "pending" } as const;
    const { items } = await readSettled(() =>
      ann.session.listGroupApplications({ ...pending, limit: 10 }),
    );
    const [{ requestId = "", requestedAtMs } = { requestedAtMs: 0 }] = items;
    const application = { applicantUserId: cleo.id, requestId, requestedAtMs };
    const answer = { application, decision: "accept" as const };
    return () => ann.session.respondGroupApplication({ ...operation(group), ...answer });
  },
  async offerMembers() {
    const search = new GroupMentionSearch((request) => ann.session.listGroupMembers(request));
    return async () => {
      await search.search("@", group.id, "");
      expect(search.getSnapshot().items.map(({ userId }) => userId)).toContain(ben.id);
    };
  },
  async mention() {
    count += 1;
    const text = `@Ben ${count}`;
    const { conversationId, recipient } = await enterNewGroup();
    const mentions = [{ kind: "user" as const, userId: ben.id, displayName: "Ben" }];
    return () => ann.session.sendText({ conversationId, recipient, text, mentions });
  },
  async file() {
    const { api } = ann.account;
    const { conversationId, recipient } = await enterNewGroup();
    const bytes = new TextEncoder().encode("%PDF-1.4");
    const { mediaId } = await api.preparePrivateAttachment({
      ...{ groupId: recipient.id, clientUploadId: crypto.randomUUID(), byteLength: bytes.length },
      ...{ kind: "file", fileName: "Plan.pdf", contentType: "application/octet-stream" },
    });
    const attachment = await api.uploadPrivateAttachment(mediaId, bytes);
    await api.retainPrivateAttachment(mediaId);
    return () => ann.session.sendAttachment({ conversationId, recipient, attachment });
  },
  async join() {
    const { createdAtMs: groupCreatedAtMs, id } = open;
    if ((await readSettled(() => ann.session.getGroupDetails(id))).membership === "joined") {
      await ann.session.quitGroup(id);
    }
    const request = { ...operation(open), groupCreatedAtMs, message: "" };
    return () => ann.session.requestJoinGroup(request, () => true);
  },
};

it.each([
  ["text", 0],
  ["mute", 1],
  ["rename", 1],
  ["accept", 6],
  ["join", 7],
] as const)("%s: %i calls in a row", async (name, calls) => {
  const errand = ERRANDS[name]();
  await roundTrips(errand);
  expect(await roundTrips((await errand)())).toBe(calls);
});

it.each(Object.entries(ERRANDS))(
  "%s: succeeds each time while another group changes every second",
  async (_name, prepare) => {
    const timer = setInterval(() => {
      count += 1;
      ben.session.updateGroupInfo({ ...operation(noisy), name: `Noisy ${count}` }).catch(() => {});
    }, 970);
    for (let time = 0; time < TIMES; time += 1) {
      const errand = prepare();
      await roundTrips(errand);
      await roundTrips((await errand)());
    }
    clearInterval(timer);
  },
);

it("opens and mutes a chat while one text after another arrives in it", async () => {
  const recipient = { kind: "user" as const, id: ann.id };
  const { id: conversationId } = await ben.session.openConversation(recipient);
  const timer = setInterval(() => {
    count += 1;
    ben.session
      .sendText({ conversationId, recipient, text: `And ${count}` })
      .catch(() => undefined);
  }, 200);
  await roundTrips(ann.until(() => ann.texts().length > 5));
  for (let time = 0; time < TIMES; time += 1) {
    const opened = ann.session.openConversation({ kind: "user", id: ben.id });
    await roundTrips(opened);
    expect((await opened).latestMessage).toBeDefined();
    const notificationsMuted = time % 2 === 0;
    const { id } = await opened;
    await roundTrips(
      ann.session.setConversationOptions({ conversationId: id, notificationsMuted }),
    );
    const isMuted = ({ conversations }: typeof ann.session.snapshot) =>
      conversations.some((row) => row.id === id && row.notificationsMuted === notificationsMuted);
    await roundTrips(ann.until(isMuted));
  }
  clearInterval(timer);
});

it("has all that was missed in a few round trips, also answers in several chats", async () => {
  service.hub.switches.offline = true;
  service.hub.connections.cut(ann.id);
  const texts = Array.from({ length: 120 }, (_, index) => `Missed ${index}`);
  const write = async ({ id }: GroupDetails) => {
    const recipient = { kind: "group" as const, id };
    const { id: conversationId } = await ben.session.openConversation(recipient);
    const send = (text: string, replyTo?: ReplyReference) =>
      ben.session.sendText({ conversationId, recipient, text, ...(replyTo && { replyTo }) });
    const first = createReplyReference((await send("First")) as TextMessage);
    await Promise.all(texts.map((text, index) => send(text, index % 3 ? undefined : first)));
  };
  await roundTrips(Promise.all([group, noisy].map(write)));
  service.hub.switches.offline = false;
  const isWhole = () => texts.every((text) => ann.texts().filter((t) => t === text).length === 2);
  // Some of them pass until the connection is made again.
  expect(await roundTrips(ann.until(isWhole))).toBeLessThan(12);
});

it("confirms a timed mute whatever the clock of the administrator says", async () => {
  for (const difference of [-3_600_000, 3_600_000]) {
    aheadMs = difference;
    for (let time = 0; time < 2; time += 1) {
      const errand = ERRANDS.mute();
      await roundTrips(errand);
      await roundTrips((await errand)());
    }
  }
});

it("a chat that is read on a bad line keeps unread what comes meanwhile", async () => {
  const toAnn = { kind: "user" as const, id: ann.id };
  const { id: conversationId } = await ben.session.openConversation(toAnn);
  const write = async (text: string) => {
    await ben.session.sendText({ conversationId, recipient: toAnn, text });
    await ann.until(() => ann.texts().includes(text));
  };
  const read = () => ann.session.markConversationRead(conversationId);
  const hasUnread = (count: number) =>
    ann.until(({ conversations }) =>
      conversations.some((row) => row.id === conversationId && row.unreadCount === count),
    );
  await roundTrips(write("Bye"));
  const reading = read();
  await roundTrips(write("Bring bread"));
  await roundTrips(reading);
  await roundTrips(hasUnread(1));
  const again = read();
  await roundTrips(write("And milk"));
  await roundTrips(Promise.all([again, read()]));
  await roundTrips(hasUnread(0));
});
