import { afterAll, beforeAll, expect, it } from "vitest";
import { createTestService } from "../../e2e/testService";
import { inQuickTime, Line, pass } from "../im/lineFixtures";
import { befriend, type Person, signUp, start } from "../im/peopleFixtures";
import { type Ann, Chat, PhoneInUse, SETTLED_MS } from "./toldFixtures";

/*
 * Chats × lines × what another device does meanwhile. Each Ann is in one situation, with a chat of every kind; all play
 * at once. What is expected is computed from what happened, by the rule that `Expected` says.
 */

/** What each was like before. */
const CHATS: Record<string, (chat: Chat, ann: Ann, name: string) => Promise<unknown>> = {
  "new chat": async () => undefined,
  "read chat": (chat) => chat.readOnce(),
  "cleared chat": async (chat, { person }) => {
    await chat.readOnce();
    await chat.clear(person);
  },
  "muted chat": async (chat, { person }) => {
    await chat.readOnce();
    await chat.switchSound(person);
  },
  "group joined again": async (chat, _, name) => {
    await chat.meetInGroup(name);
    await chat.readOnce();
    await chat.leaveAndJoin();
  },
  "open chat": async (chat, { phone }) => {
    await chat.readOnce();
    await phone.open(chat.hers);
    chat.expected.isOpen = true;
  },
};

const LINES: Record<string, (line: Line) => void> = {
  "good line": () => undefined,
  asleep: (line) => {
    line.isAsleep = true;
  },
  away: (line) => {
    line.delayMs = 150;
    line.isAway = true;
  },
};

const MEANWHILE: Record<string, (chat: Chat, ann: Ann) => Promise<unknown>> = {
  "nothing else": async () => undefined,
  "taken back": (chat) => chat.takeBack("Two"),
  "read on the tablet": (chat, { tablet }) => chat.read(tablet),
  "cleared on the tablet": (chat, { tablet }) => chat.clear(tablet),
  "muted or unmuted on the tablet": (chat, { tablet }) => chat.switchSound(tablet),
};

const situations = Object.keys(LINES).flatMap((line) =>
  Object.keys(MEANWHILE).map((meanwhile) => ({ line, meanwhile })),
);
/** Whoever looks at a chat does not see the list of the others. */
const chatsIn = ({ meanwhile }: (typeof situations)[number]) =>
  Object.keys(CHATS).filter((chat) => chat !== "open chat" || meanwhile === "nothing else");

const service = createTestService({ now: () => Date.now() });
const outcomes = new Map<string, Record<"now" | "expected", Record<string, unknown>>>();

async function signUpAnn(name: string): Promise<Ann> {
  const line = new Line(service.hub);
  const person = await signUp(line, name);
  const phone = new PhoneInUse(person);
  return { line, person, phone, tablet: await start(new Line(service.hub), person.account) };
}

async function play(
  situation: (typeof situations)[number],
  ann: Ann,
  others: ReadonlyMap<string, Person>,
): Promise<void> {
  const { line, meanwhile } = situation;
  const chats = new Map<string, Chat>();
  for (const name of chatsIn(situation)) {
    const other = others.get(name) as Person;
    await befriend(other, ann.person);
    chats.set(name, new Chat(ann, other));
  }
  await ann.tablet.session.listConversations({ limit: 30 });
  // What is there when an app starts is not told of.
  await pass(SETTLED_MS);

  const look = (moment: string) => {
    for (const [chat, { expected }] of chats) {
      expected.isHeard();
      const own = (texts: readonly string[]) => texts.filter((text) => text.startsWith(chat));
      const named = (texts: readonly string[]) => texts.map((text) => `${chat}: ${text}`);
      const outcome = outcomes.get(`${chat}, ${line}, ${meanwhile}`) ?? { now: {}, expected: {} };
      outcome.now[moment] = { told: own(ann.phone.told), shown: own(ann.phone.shown) };
      outcome.expected[moment] = { told: named(expected.told), shown: named(expected.shown) };
      outcomes.set(`${chat}, ${line}, ${meanwhile}`, outcome);
    }
  };
  const inEach = async (act: (chat: Chat, name: string) => unknown) => {
    for (const [name, chat] of chats) await act(chat, name);
    await pass(SETTLED_MS);
  };
  await inEach((chat, name) => CHATS[name]?.(chat, ann, name));
  await inEach((chat) => chat.write("One"));
  look("One");
  LINES[line]?.(ann.line);
  await inEach((chat) => chat.write("Two"));
  if (line === "good line") look("Two");
  await inEach((chat) => MEANWHILE[meanwhile]?.(chat, ann));
  await inEach((chat) => chat.write("Three"));
  ann.line.isAway = ann.line.isAsleep = false;
  await pass(SETTLED_MS);
  look("Three");
  await inEach((chat) => chat.write("Four"));
  look("Four");
}

/** Strangers ask Ann for two things, and the line may break while the phone looks up what came. */
const REQUEST_LINES: Record<string, (line: Line, ask: () => Promise<unknown>) => Promise<unknown>> =
  {
    "good line": (_, ask) => ask(),
    away: async (line, ask) => {
      line.isAway = true;
      await ask();
      await pass(SETTLED_MS);
    },
    "the line breaks": async (line, ask) => {
      line.delayMs = 150;
      const asking = ask();
      // The phone has heard of both, and waits for the answer to its question.
      await pass(330);
      line.isAway = true;
      await asking;
      await pass(SETTLED_MS);
    },
  };
const REQUEST_NAMES = Object.keys(REQUEST_LINES);
const requests = new Map<string, readonly string[]>();

async function ask(
  name: string,
  { line, person, phone }: Ann,
  friend: Person,
  stranger: Person,
): Promise<void> {
  await befriend(friend, person);
  const memberUserIds = [friend.id];
  const request = { clientRequestId: crypto.randomUUID(), name: "Hiking", memberUserIds };
  const { id: groupId } = await person.session.createGroup(request);
  await pass(SETTLED_MS);
  const { createdAtMs: groupCreatedAtMs } = await person.session.getGroupDetails(groupId);
  phone.told.length = 0;
  await REQUEST_LINES[name]?.(line, async () => {
    await stranger.session.requestFriend({ userId: person.id, message: "" });
    const clientOperationId = crypto.randomUUID();
    await stranger.session.requestJoinGroup({
      groupId,
      groupCreatedAtMs,
      clientOperationId,
      message: "",
    });
  });
  line.isAway = false;
  await pass(2 * SETTLED_MS);
  requests.set(name, phone.told);
}

let afterReturn: readonly string[] = [];

/** Ann does not wait for the list of chats, which is being read. */
async function returnToChat(ann: Ann, one: Person, other: Person): Promise<void> {
  await befriend(one, ann.person);
  await befriend(other, ann.person);
  await pass(SETTLED_MS);
  const [opened, told] = [new Chat(ann, one), new Chat(ann, other)];
  await opened.readOnce();
  await told.readOnce();
  ann.line.delayMs = 150;
  ann.line.isAway = true;
  await told.write("New");
  await opened.clear(ann.tablet);
  await pass(SETTLED_MS);
  ann.line.isAway = false;
  await ann.person.until(({ phase }) => phase === "ready");
  await pass(50);
  await ann.phone.open(opened.hers);
  await pass(SETTLED_MS);
  afterReturn = ann.phone.shown.filter((text) => !text.startsWith("Pelio Chat"));
}

let afterInvitation: readonly string[] = [];

async function returnToGroup(ann: Ann, other: Person): Promise<void> {
  await befriend(other, ann.person);
  const group = new Chat(ann, other);
  await group.meetInGroup("Hiking");
  await group.leaveAndJoin(() => {
    ann.line.isAway = true;
  });
  await group.write("One");
  await group.write("Two");
  ann.line.isAway = false;
  await pass(2 * SETTLED_MS);
  afterInvitation = ann.phone.told.filter((text) => text.startsWith("Hiking"));
}

beforeAll(async () => {
  await inQuickTime(async () => {
    const others = new Map<string, Person>();
    for (const name of Object.keys(CHATS)) {
      others.set(name, await signUp(new Line(service.hub), name));
    }
    const anns: Ann[] = [];
    const names = [
      ...situations.map((each) => Object.values(each).join()),
      ...REQUEST_NAMES,
      "Returns",
      "Is asked back",
    ];
    for (const name of names) anns.push(await signUpAnn(name));
    const [friend, stranger] = [...others.values()] as [Person, Person];
    const next = () => anns.shift() as Ann;
    await Promise.all([
      ...situations.map((situation) => play(situation, next(), others)),
      ...REQUEST_NAMES.map((name) => ask(name, next(), friend, stranger)),
      returnToChat(next(), friend, stranger),
      returnToGroup(next(), friend),
    ]);
  });
});
afterAll(() => service.close());

it.each(
  situations.flatMap((situation) =>
    chatsIn(situation).map((chat) => `${chat}, ${situation.line}, ${situation.meanwhile}`),
  ),
)("%s", (name) => {
  const outcome = outcomes.get(name);
  expect(outcome?.now).toEqual(outcome?.expected);
});

it.each(REQUEST_NAMES)("a friend request and one to join a group, %s", (name) => {
  expect(requests.get(name)?.toSorted()).toEqual([
    "Pelio Chat: New group join request",
    "Pelio Chat: You have a new friend request",
  ]);
});

it("a text, away, another chat was cleared on the tablet and is opened at once", () => {
  expect(afterReturn).toEqual(["read chat: New"]);
});

it("texts in a group that was left, away, after somebody asked her back", () => {
  expect(afterInvitation).toEqual(["Hiking: One", "Hiking: Two"]);
});
