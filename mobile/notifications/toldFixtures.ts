import type { TextMessage } from "../../core/messages/chatMessage";
import { type ImRecipient, sameRecipient } from "../../core/messages/recipient";
import type { SessionController } from "../../core/session/SessionController";
import { repeatOvertaken } from "../../core/session/state/repeatOvertaken";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import type { NewNotification } from "../../platform/notificationsDoor";
import { openWindows } from "../../platform/openWindows";
import { type Line, pass } from "../im/lineFixtures";
import type { Person } from "../im/peopleFixtures";
import { subscribeAndroidSessionView } from "../product/snapshotFeed";
import { MessageNotifications } from "./MessageNotifications";
import type { MessageNotificationsInput } from "./MessageNotificationsInput";
import { FakePhone, preferences } from "./notificationFixtures";

/** Long after whatever follows from what somebody did. */
export const SETTLED_MS = 3000;

/** What somebody has not seen is told of exactly once, and nothing else is. */
class Expected {
  readonly told: string[] = [];
  readonly #unseen = new Set<string>();
  readonly #unheard: string[] = [];
  isMuted = false;
  isOpen = false;

  comes(text: string): void {
    if (!this.isOpen) this.#unseen.add(text);
    this.#unheard.push(text);
  }
  isTakenBack(text: string): void {
    this.#unseen.delete(text);
  }
  isSeen(): void {
    this.#unseen.clear();
  }
  /** The line to the phone is good, and all that has come is there. */
  isHeard(): void {
    const heard = this.#unheard.splice(0);
    if (!this.isMuted) this.told.push(...heard.filter((text) => this.#unseen.has(text)));
  }
  get shown(): string[] {
    return this.isMuted ? [] : this.told.filter((text) => this.#unseen.has(text));
  }
}

export interface Ann {
  readonly line: Line;
  readonly person: Person;
  readonly phone: PhoneInUse;
  readonly tablet: Person;
}

/** One of Ann's chats, with somebody who has it with every Ann. */
export class Chat {
  readonly expected = new Expected();
  readonly #ann: Ann;
  readonly #other: Person;
  /** As Ann names it. */
  hers: ImRecipient;
  #his: ImRecipient;
  #latest: TextMessage | undefined;

  constructor(ann: Ann, other: Person) {
    this.#ann = ann;
    this.#other = other;
    this.hers = { kind: "user", id: other.id };
    this.#his = { kind: "user", id: ann.person.id };
  }

  async write(text: string): Promise<void> {
    this.expected.comes(text);
    const { session } = this.#other;
    const { id: conversationId } = await session.openConversation(this.#his);
    const draft = { conversationId, recipient: this.#his, text };
    this.#latest = (await session.sendText(draft)) as TextMessage;
  }
  async takeBack(text: string): Promise<void> {
    this.expected.isTakenBack(text);
    if (this.#latest) await this.#other.session.revokeMessage(this.#latest);
  }
  async readOnce(): Promise<void> {
    await this.write("Old");
    await pass(SETTLED_MS);
    this.expected.isHeard();
    await this.read(this.#ann.person);
  }
  async read(device: Person): Promise<void> {
    this.expected.isSeen();
    await this.#on(device, async (session, conversationId) => {
      await session.loadHistory({ conversationId, limit: 30 });
      await session.markConversationRead(conversationId);
    });
  }
  async clear(device: Person): Promise<void> {
    this.expected.isSeen();
    await this.#on(device, (session, id) => session.deleteConversation(id));
  }
  async switchSound(device: Person): Promise<void> {
    const notificationsMuted = !this.expected.isMuted;
    this.expected.isMuted = notificationsMuted;
    await this.#on(device, (session, conversationId) =>
      session.setConversationOptions({ conversationId, notificationsMuted }),
    );
  }
  async #on(
    { session }: Person,
    act: (session: SessionController, id: string) => Promise<unknown>,
  ): Promise<void> {
    await act(session, (await session.openConversation(this.hers)).id);
  }

  async meetInGroup(name: string): Promise<void> {
    const memberUserIds = [this.#ann.person.id];
    const request = { clientRequestId: crypto.randomUUID(), name, memberUserIds };
    const { id } = await this.#other.session.createGroup(request);
    this.hers = this.#his = { kind: "group", id };
    await pass(SETTLED_MS);
  }
  async leaveAndJoin(meanwhile = () => {}): Promise<void> {
    const { id: groupId } = this.hers;
    await this.#ann.person.session.quitGroup(groupId);
    await pass(SETTLED_MS);
    meanwhile();
    const invitation = { groupId, userIds: [this.#ann.person.id] };
    const clientOperationId = crypto.randomUUID();
    await this.#other.session.inviteGroupMembers({ ...invitation, clientOperationId });
  }
}

/** A real session with the notifications of its phone, and the list of chats or one chat on the screen. */
export class PhoneInUse {
  /** What was told of. */
  readonly told: string[] = [];
  readonly #phone: FakePhone;
  readonly #person: Person;
  readonly #notifications: MessageNotifications;
  #input: MessageNotificationsInput;
  #listed = "";

  constructor(person: Person) {
    const { session, im, id } = person;
    const phone = phoneThat((notification) => this.told.push(textOf(notification)));
    this.#phone = phone;
    this.#person = person;
    this.#input = {
      session,
      snapshot: session.snapshot,
      messageReceptions: im,
      preferences: preferences(),
      userId: id,
      suppressedUserIds: new Set(),
      activeApplication: undefined,
      onConversation: () => undefined,
      onUnlistedChat: () => undefined,
      onFriendRequests: () => undefined,
      onGroupRequests: () => undefined,
      onError: () => undefined,
    };
    this.#notifications = new MessageNotifications(phone);
    subscribeAndroidSessionView(session, (snapshot) => {
      // A drawing takes a moment.
      setTimeout(() => this.#draw({ snapshot }), 5);
    });
  }

  /** What its notifications still say. */
  get shown(): string[] {
    return [...this.#phone.shown.values()].map(textOf);
  }

  async open(recipient: ImRecipient): Promise<void> {
    const { session } = this.#person;
    const { conversations } = session.snapshot;
    const row = conversations.find((chat) => sameRecipient(chat.recipient, recipient));
    if (!row) throw new Error("Not in the list of chats");
    this.#draw({ activeConversationId: row.id });
    await session.loadHistory({ conversationId: row.id, limit: 30 });
    session.viewConversation(row.id);
    await session.markConversationRead(row.id);
  }

  #draw(change: Partial<MessageNotificationsInput>): void {
    this.#input = { ...this.#input, ...change };
    this.#notifications.update(this.#input);
    this.#list(this.#input.snapshot);
  }

  /** As the list of chats does whenever the connection is back. */
  #list({ phase, generation, recoveryRevision }: SessionSnapshot): void {
    const state = `${generation}:${recoveryRevision}`;
    if (phase !== "ready" || state === this.#listed || this.#input.activeConversationId) return;
    this.#listed = state;
    const { session } = this.#person;
    repeatOvertaken(
      () => session.snapshot.phase === "ready" && !this.#input.activeConversationId,
      () => session.listConversations({ limit: 30 }),
    ).catch(() => undefined);
  }
}

const textOf = ({ title, body }: NewNotification) => `${title}: ${body}`;

function phoneThat(tells: (notification: NewNotification) => void): FakePhone {
  const phone = Object.assign(new FakePhone(), { openWindows });
  const show = phone.shown.set.bind(phone.shown);
  phone.shown.set = (identifier, notification) => {
    tells(notification);
    return show(identifier, notification);
  };
  return phone;
}
