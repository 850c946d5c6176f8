import { afterEach, expect, it, vi } from "vitest";
import { type ChatMessage, shownTime } from "../../core/messages/chatMessage";
import { isGroupMemberMuted } from "../../core/social/groupMembers";
import { readSettled } from "../../core/social/groupReadRaces";
import { createTestService, type TestService } from "../../e2e/testService";
import { befriend, type Person, signUp, start } from "./peopleFixtures";

const SECOND = 1000;
const DAY = 86_400 * SECOND;

let service: TestService;
let people: Person[] = [];

afterEach(async () => {
  await Promise.all(people.map(({ session }) => session.logout()));
  await service.close();
});

async function meet(aheadMs: number): Promise<[Person, Person]> {
  service = createTestService({ now: () => Date.now() + aheadMs });
  const pair = await Promise.all([signUp(service, "Ann"), signUp(service, "Ben")]);
  people = pair;
  await befriend(...pair);
  return pair;
}

async function chatOf(person: Person, { id }: Person) {
  const recipient = { kind: "user" as const, id };
  return { conversationId: (await person.session.openConversation(recipient)).id, recipient };
}

it.each([5 * SECOND, -60 * SECOND, DAY, -DAY])(
  "an own text on its way stands where it will stay, with a server that is %i ms ahead",
  async (aheadMs) => {
    const [ann, ben] = await meet(aheadMs);
    await ben.session.sendText({ ...(await chatOf(ben, ann)), text: "Where?" });
    await ann.until(() => ann.texts().includes("Where?"));
    const chat = await chatOf(ann, ben);
    service.hub.switches.set({ on: "sendMessage", delayMs: 200 });
    const sending = ann.session.sendText({ ...chat, text: "There" });
    await ann.until(() => ann.texts().includes("There"));
    const { messages } = ann.session.snapshot;
    expect(messages.map(({ status }) => status).at(-1)).toBe("sending");
    await ben.session.sendText({ ...(await chatOf(ben, ann)), text: "Oh" });
    await ann.until(() => ann.texts().includes("Oh"));
    await sending;
    expect(ann.texts().slice(-3)).toEqual(["Where?", "There", "Oh"]);
  },
);

it("own texts on their way stand last, also where others were written while the server was a day ahead", async () => {
  const [ann, ben] = await meet(DAY);
  const bensChat = await chatOf(ben, ann);
  await ben.session.sendText({ ...bensChat, text: "Tomorrow" });
  Object.assign(service.hub, { now: Date.now });
  const phone = await start(service, ann.account);
  people.push(phone);
  await ben.session.sendText({ ...bensChat, text: "Today" });
  await phone.until(() => phone.texts().includes("Today"));
  const chat = await chatOf(phone, ben);
  service.hub.switches.set({ on: "sendMessage", delayMs: 200 });
  const texts = ["Today", "1", "2", "3", "4"];
  const sending = texts.slice(1).map((text) => phone.session.sendText({ ...chat, text }));
  await phone.until(() => phone.texts().includes("4"));
  expect(phone.texts().slice(-5)).toEqual(texts);
  await Promise.all(sending);
  expect(phone.texts().slice(-5)).toEqual(texts);
});

it("what is written after the server's clock was put right shows the true time, and the order stays", async () => {
  const [ann, ben] = await meet(DAY);
  const bensChat = await chatOf(ben, ann);
  await ben.session.sendText({ ...bensChat, text: "Tomorrow" });
  Object.assign(service.hub, { now: Date.now });
  await ben.session.sendText({ ...bensChat, text: "Today" });
  const phone = await start(service, ann.account);
  people.push(phone);
  const chat = await chatOf(phone, ben);
  await phone.session.loadHistory({ conversationId: chat.conversationId, limit: 20 });
  service.hub.switches.set({ on: "sendMessage", delayMs: 200 });
  const sending = phone.session.sendText({ ...chat, text: "Now" });
  await phone.until(() => phone.texts().includes("Now"));
  const isAhead = (message: ChatMessage) => shownTime(message) > Date.now() + DAY / 2;
  const shown = ({ session, texts }: Person) => [
    texts().slice(-3),
    session.snapshot.messages.slice(-3).map(isAhead),
  ];
  const expected = [
    ["Tomorrow", "Today", "Now"],
    [true, false, false],
  ];
  expect(shown(phone)).toEqual(expected);
  await sending;
  for (const person of [phone, ann, ben]) await expect.poll(() => shown(person)).toEqual(expected);
});

it("a friend who asks again after the server's clock was put right can be answered", async () => {
  const [ann, ben] = await meet(DAY);
  await ann.session.deleteFriend(ben.id);
  Object.assign(service.hub, { now: Date.now });
  await befriend(ann, ben);
  expect((await ben.session.listFriends({ limit: 10 })).items).toHaveLength(1);
});

it.each([DAY, -DAY])(
  "whoever was muted can write again when the mute ends, with a server that is %i ms ahead",
  async (aheadMs) => {
    vi.useFakeTimers({ toFake: ["Date"] });
    try {
      const [ann, ben] = await meet(aheadMs);
      const group = await ben.session.createGroup({
        clientRequestId: crypto.randomUUID(),
        name: "Hiking",
        memberUserIds: [ann.id],
      });
      const recipient = { kind: "group" as const, id: group.id };
      const { id: conversationId } = await vi.waitFor(() =>
        ann.session.openConversation(recipient),
      );
      const self = async () =>
        (await readSettled(() => ann.session.getGroupDetails(group.id))).selfMember;
      const joinedAtMs = (await self())?.joinedAtMs ?? 0;
      const operation = { groupId: group.id, clientOperationId: crypto.randomUUID() };
      const mute = { userId: ann.id, joinedAtMs, mutedSeconds: 600 };
      await ben.session.setGroupMemberMute({ ...operation, ...mute });
      const isMuted = async () => isGroupMemberMuted((await self())?.muteUntilMs, Date.now());
      await expect.poll(isMuted).toBe(true);
      vi.setSystemTime(Date.now() + 601 * SECOND);
      expect(await isMuted()).toBe(false);
      await ann.session.sendText({ conversationId, recipient, text: "Back" });
    } finally {
      vi.useRealTimers();
    }
  },
);
