import { createReplyReference, type TextMessage } from "../../core/messages/chatMessage";
import { OpenImErrorCode } from "../../core/openim/library/values";
import type { TestService, TestUser } from "../../e2e/testService";
import { befriend, type Person } from "../im/peopleFixtures";
import { keepFollowing, keepMemories, openPage } from "./pageFixtures";

export interface Device {
  readonly person: Person;
  page: ReturnType<typeof openPage>;
  /** Closes the page. */
  close: () => void;
}

/** The people of a group, who do things at random and at the same time. */
export class Crowd {
  readonly devices: Device[] = [];
  readonly #owner: Person;
  /** The owner's desk, whose line is good. */
  readonly #admin: TestUser;
  readonly #people: readonly Person[];
  readonly #service: TestService;
  readonly #random: (below: number) => number;
  readonly #running = new Set<Promise<unknown>>();
  #groupId = "";
  #texts = 0;

  constructor(
    people: readonly [Person, ...Person[]],
    admin: TestUser,
    service: TestService,
    random: (below: number) => number,
  ) {
    [this.#owner] = people;
    this.#people = people;
    this.#admin = admin;
    this.#service = service;
    this.#random = random;
  }

  async gather(): Promise<void> {
    const others = this.#people.slice(1);
    for (const person of others) await befriend(this.#owner, person);
    const { id } = await this.#owner.session.createGroup({
      clientRequestId: crypto.randomUUID(),
      name: "Hiking",
      memberUserIds: others.map((person) => person.id),
    });
    this.#groupId = id;
  }

  async add(person: Person): Promise<Device> {
    const conversation = await person.session.openConversation(this.#recipient);
    const page = openPage(person, conversation, keepMemories(person).of(conversation.id));
    const close = keepFollowing(page);
    const device: Device = { person, page, close };
    this.devices.push(device);
    return device;
  }

  get #recipient() {
    return { kind: "group" as const, id: this.#groupId };
  }

  act(): void {
    if (this.#random(10) === 0) {
      // Nobody knows whether a text arrived, or what a reply quotes.
      const on = this.#random(2) === 0 ? "sendMessage" : "findMessageList";
      this.#service.hub.switches.set({ on, times: 1, code: OpenImErrorCode.NetworkTimeout });
    }
    const device = this.#pick(this.devices) as Device;
    const chance = this.#random(100);
    if (chance < 42) this.#run(this.#write(device));
    else if (chance < 45) this.#run(this.#retry(device));
    else if (chance < 60) this.#run(this.#reply(device));
    else if (chance < 72) this.#run(this.#edit(device));
    else if (chance < 75) this.#run(this.#takeBack(device));
    else if (chance < 85) this.#cut(device);
    else if (chance < 87) this.#run(this.#loadOlder(device));
    else if (chance < 88) this.#reopen(device);
    else if (chance < 89) this.#putAway(device);
    else if (chance < 90) this.#run(this.#clear(device));
    else if (chance < 95) this.#run(this.#leave(device));
    else this.#run(this.#invite());
  }

  /** What was begun comes to its end, and everybody back. */
  async settle(): Promise<void> {
    this.#service.hub.switches.clear();
    while (this.#running.size > 0) await Promise.all(this.#running);
    for (const { person } of this.devices) await person.until(({ phase }) => phase === "ready");
    await this.#invite();
  }

  #run(task: Promise<unknown>): void {
    // A broken line or a group that was left: what people see afterwards is what counts.
    const done: Promise<unknown> = task.catch(() => {}).then(() => this.#running.delete(done));
    this.#running.add(done);
  }

  #pick<Item>(items: readonly Item[]): Item | undefined {
    return items[this.#random(items.length)];
  }

  #text(): string {
    this.#texts += 1;
    return `Text ${this.#texts}`;
  }

  #write({ person, page }: Device, replyTo?: ReturnType<typeof createReplyReference>) {
    const { id: conversationId } = page.page.conversation;
    const draft = { conversationId, recipient: this.#recipient, text: this.#text() };
    return person.session.sendText({ ...draft, ...(replyTo && { replyTo }) });
  }

  async #reply(device: Device): Promise<void> {
    const quoted = this.#pick(textsOf(device));
    if (quoted) await this.#write(device, createReplyReference(quoted));
  }

  async #retry({ person, page }: Device): Promise<void> {
    const failed = page.page.messages.find(({ status }) => status === "failed");
    if (failed?.kind === "text") await person.session.retryText(failed);
  }

  async #edit(device: Device): Promise<void> {
    const text = this.#pick(textsOf(device, device.person.id));
    if (text) await device.person.session.editTextMessage(text, `${text.text}, edited`);
  }

  async #takeBack(device: Device): Promise<void> {
    const text = this.#pick(textsOf(device, device.person.id));
    if (text) await device.person.session.revokeMessage(text);
  }

  #cut({ person }: Device): void {
    this.#pick(this.#service.hub.connections.of(person.id))?.close();
  }

  #reopen(device: Device): void {
    const { page, memory } = device.page;
    device.close();
    device.page = openPage(device.person, page.conversation, memory);
    device.close = keepFollowing(device.page);
  }

  async #loadOlder({ page: { history } }: Device): Promise<void> {
    if (history.canLoadOlder) await history.loadOlder();
  }

  /** For the account, on all of its devices; some of them ask in vain how far. */
  async #clear({ person, page }: Device): Promise<void> {
    const times = this.#random(4);
    const isAsked = { on: "/conversation/get_conversations", status: 503 };
    if (times > 0) this.#service.hub.switches.set({ ...isAsked, times });
    await person.session.deleteConversation(page.page.conversation.id);
  }

  #putAway({ page: { history } }: Device): void {
    history.leaveFront();
    setTimeout(() => history.follow(), this.#random(2000));
  }

  async #leave({ person }: Device): Promise<void> {
    if (person.id === this.#owner.id) return;
    if (this.#random(2) === 0) {
      await person.session.quitGroup(this.#groupId);
      return;
    }
    await this.#admin.im.kickGroupMember({ ...this.#target(person.id), reason: "" });
  }

  /** Whoever is away. */
  async #invite(): Promise<void> {
    const others = this.#people.slice(1).map(({ id }) => id);
    await this.#admin.im.inviteUserToGroup({ ...this.#target(...others), reason: "" });
  }

  #target(...userIDList: string[]) {
    return { groupID: this.#groupId, userIDList };
  }
}

function textsOf({ page }: Device, senderId?: string): TextMessage[] {
  return page.page.messages.filter(
    (message): message is TextMessage =>
      message.kind === "text" &&
      message.status === "server-confirmed" &&
      (senderId === undefined || message.senderId === senderId),
  );
}
