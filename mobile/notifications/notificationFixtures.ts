/*
 * Plays the signed-in app in memory, so that a real MessageNotifications can run against a session
 * and a phone that a test controls. SignedIn joins the two: a change of the session calls its
 * subscriber, which draws, and drawing hands the newest snapshot to the notifications. What they
 * schedule waits for the phone's delay, is put to the presenter they have set, and is kept as
 * shown if the presenter agrees. Pushes reach that same presenter, while taps and receipts go to
 * the listeners that have been registered. Tests then read plain collections such as the shown
 * texts, the opened places and the issues.
 */
import type { AccountPreferences } from "../../core/api/accountRecords";
import { createAccountScope } from "../../core/kernel/accountScope";
import type { TextMessage } from "../../core/messages/chatMessage";
import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import type { MessageReceptionReceipt } from "../../core/notifications/MessageReceptionGate";
import type { SessionController } from "../../core/session/SessionController";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import {
  DEFAULT_TAP,
  type NewNotification,
  type NotificationTap,
  type Presenter,
} from "../../platform/notificationsDoor";
import type {
  ApplicationReceipt,
  MessageReceptionSource,
} from "../im/state/MessageReceptionSource";
import { MessageNotifications } from "./MessageNotifications";
import type {
  MessageNotificationsDevice,
  MessageNotificationsInput,
} from "./MessageNotificationsInput";

/**
 * The snapshot, the messages and the receipts share this account, so their scopeKey agrees unless
 * a test overrides it.
 */
export const scope = createAccountScope({
  serverOrigin: "https://chat.example",
  instanceId: "00000000-0000-4000-8000-000000000001",
  userId: "me",
});

/**
 * By default ann writes to her own chat. The given fields are spread last and win, so the same
 * fields give the same ids each time, which lets a message and its receipt be built apart.
 */
export function textMessage(fields: Partial<TextMessage>): TextMessage {
  return {
    kind: "text",
    text: "Hello",
    scopeKey: scope.scopeKey,
    conversationId: "ann",
    clientMsgId: "m1",
    senderId: "ann",
    recipient: { kind: "user", id: "ann" },
    sentAtMs: 1000,
    status: "server-confirmed",
    ...fields,
  };
}

/**
 * The id serves as the title too, so a test can tell from a notification's title which chat it
 * came from.
 */
export function chat(id: string, fields: Partial<ConversationSummary> = {}): ConversationSummary {
  return { id, title: id, unreadCount: 0, recipient: { kind: "user", id }, ...fields };
}

/**
 * Everything about notifications is on unless overridden; a test names just the switch it turns
 * off.
 */
export function preferences(
  notifications: Partial<AccountPreferences["notifications"]> = {},
): AccountPreferences {
  return {
    language: "en",
    notifications: { enabled: true, sound: true, preview: true, ...notifications },
    privacy: { discoverable: true },
  };
}

/** The session as far as notifications follow it. */
export class FakeSession {
  readonly #listeners = new Set<(snapshot: SessionSnapshot) => void>();
  /**
   * Replaced as a whole by every change and not altered in place, so a snapshot handed out earlier
   * keeps its old content.
   */
  snapshot: SessionSnapshot = {
    phase: "ready",
    generation: 1,
    scope,
    conversations: [chat("ann"), chat("ben")],
    messages: [],
    contactsRevision: 0,
    recoveryRevision: 0,
    groupsRevision: 0,
  };
  recoveries = 0;

  /**
   * The listener is called at once with the present snapshot, before the caller has the function
   * that ends the subscription.
   */
  subscribe(listener: (snapshot: SessionSnapshot) => void): () => void {
    this.#listeners.add(listener);
    listener(this.snapshot);
    return () => this.#listeners.delete(listener);
  }

  /**
   * The new snapshot is in place before the listeners run, because SignedIn draws from this field
   * and not from the argument.
   */
  change(change: Partial<SessionSnapshot>): void {
    this.snapshot = { ...this.snapshot, ...change };
    for (const listener of this.#listeners) listener(this.snapshot);
  }

  /**
   * An id that no row has leaves the rows as they are, yet the listeners are still called.
   */
  changeChat(id: string, change: Partial<ConversationSummary>): void {
    const { conversations } = this.snapshot;
    this.change({
      conversations: conversations.map((row) => (row.id === id ? { ...row, ...change } : row)),
    });
  }

  async recoverConnection(): Promise<void> {
    this.recoveries += 1;
  }

  /**
   * The cast hides that just the members of this class exist. Code under test that starts to use
   * another one finds it undefined at run time, without a type error.
   */
  get controller(): SessionController {
    return this as unknown as SessionController;
  }
}

export class FakeAppState {
  readonly #listeners = new Set<(active: boolean) => void>();
  #active = true;

  /**
   * These are arrow functions in fields, so they keep their object when they are passed on by
   * themselves.
   */
  isActive = (): boolean => this.#active;
  isInBackground = (): boolean => !this.#active;
  subscribe = (listener: (active: boolean) => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  /**
   * The state is set first, so a listener that asks isActive gets the same answer as its argument.
   * Listeners are called even if nothing has changed.
   */
  turn(active: boolean): void {
    this.#active = active;
    for (const listener of this.#listeners) listener(active);
  }
}

/** A phone that shows notifications. Its `delay` comes before every one. */
export class FakePhone implements MessageNotificationsDevice {
  /**
   * Keyed by identifier: a notification with the name of an earlier one takes its place and does
   * not add a second.
   */
  readonly shown = new Map<string, NewNotification>();
  /** The data of what was pushed and is shown. */
  readonly pushed = new Map<string, unknown>();
  readonly appState = new FakeAppState();
  readonly #taps = new Set<(tap: NotificationTap) => void>();
  #presenter: Presenter | undefined;
  #named = 0;
  startingTap: NotificationTap | undefined;
  badge = 0;
  allowed = true;
  readonly now = () => Date.now();
  readonly permission = async () => this.allowed;
  readonly locales = () => ["en-GB"];
  readonly ensureChannel = async (sound: boolean) => (sound ? "messages" : "messages-silent");
  delay = (): Promise<void> => Promise.resolve();
  /** Comes after a notification is shown, before the app learns of it. */
  answering = (): Promise<void> => Promise.resolve();
  /** From now on it answers only when told to. */
  hang(): () => void {
    // Each delay begun from now on leaves its resolver here. The returned function first restores
    // the immediate delay, then lets all the waiting ones go; delays begun before the hang are not
    // held.
    const answers: (() => void)[] = [];
    this.delay = () => new Promise((resolve) => answers.push(resolve));
    return () => {
      this.delay = () => Promise.resolve();
      for (const answer of answers) answer();
    };
  }

  /** How many notifications are being shown, now and at most. */
  showing = { now: 0, most: 0 };

  readonly notifications = {
    schedule: async (notification: NewNotification) => {
      // Counts named notifications as well: after one that brings its own identifier, the next
      // without one is called phone-2.
      this.#named += 1;
      const { identifier = `phone-${this.#named}`, data } = notification;
      this.showing.now += 1;
      // The count covers just the time spent in the delay. Two calls made during a hang give a
      // most of 2; two that are awaited in turn give 1.
      this.showing.most = Math.max(this.showing.most, this.showing.now);
      await this.delay();
      this.showing.now -= 1;
      const request = { identifier, trigger: null, content: { data } };
      // The presenter is looked up after the delay, so one that was removed meanwhile is not
      // asked, and nothing is shown. The identifier is returned either way.
      const answer = await this.#presenter?.({ request });
      if (answer?.shown) {
        // A sound needs both the request and the presenter to want it.
        this.shown.set(identifier, { ...notification, sound: notification.sound && answer.sound });
      }
      await this.answering();
      return identifier;
    },
    setBadge: async (count: number) => {
      this.badge = count;
    },
    setPresenter: (presenter: Presenter | undefined) => {
      this.#presenter = presenter;
    },
    onTap: (listener: (tap: NotificationTap) => void) => {
      this.#taps.add(listener);
      return () => this.#taps.delete(listener);
    },
    lastTap: async () => this.startingTap,
    clearLastTap: async () => {
      this.startingTap = undefined;
    },
  };

  /** What other windows of the app say. */
  readonly words = new Set<string>();
  readonly openWindows = {
    say: (word: string) => {
      this.words.add(word);
      return () => void this.words.delete(word);
    },
    // A copy, so words said or taken back later don't change an answer already given.
    said: async () => new Set(this.words),
    isSaidElsewhere: async () => false,
  };

  readonly system = {
    // Both kinds are listed together, and the remote mark is what sets a push apart from the app's
    // own.
    presented: async () => [
      ...[...this.shown].map(([identifier, { data }]) => ({ identifier, data: data as unknown })),
      ...[...this.pushed].map(([identifier, data]) => ({ identifier, data, remote: true })),
    ],
    // Nothing ever waits here, since schedule goes straight to showing.
    scheduled: async () => [],
    // The caller has no more than an identifier, so it is removed from both kinds.
    dismiss: async (identifier: string) => {
      this.shown.delete(identifier);
      this.pushed.delete(identifier);
    },
    cancel: async () => undefined,
  };

  /** A push arrives while the app runs, which decides about it. */
  async push(identifier: string, data: unknown): Promise<void> {
    // The trigger of type "push" is what isNativeRemoteNotification looks for; the app's own
    // notifications have null there.
    const request = { identifier, trigger: { type: "push" }, content: { data } };
    const answer = await this.#presenter?.({ request });
    if (answer?.shown) this.pushed.set(identifier, data);
  }

  get texts(): string[] {
    return [...this.shown.values()].map(({ title, body }) => `${title}: ${body}`);
  }

  /**
   * Builds the tap without delivering it, so it can go to `tap` or be set as the startingTap. Of
   * several notifications with the same text the first is taken.
   */
  tapOf(text: string): NotificationTap {
    const found = [...this.shown].find(([, { body }]) => body === text);
    if (!found) throw new Error(`No notification says "${text}"`);
    const [identifier, { data }] = found;
    const request = { identifier, trigger: null, content: { data } };
    return { actionIdentifier: DEFAULT_TAP, notification: { request } };
  }

  tap(tap: NotificationTap): void {
    for (const listener of this.#taps) listener(tap);
  }
}

/** The signed-in app with its notifications, drawn anew after every change. */
export class SignedIn {
  readonly phone: FakePhone;
  readonly session = new FakeSession();
  readonly opened: string[] = [];
  readonly issues: string[] = [];
  readonly #live = new Set<(receipt: MessageReceptionReceipt) => void>();
  readonly #recovered = new Set<(receipt: MessageReceptionReceipt) => void>();
  readonly #applications = new Set<(receipt: ApplicationReceipt) => void>();
  readonly #notifications: MessageNotifications;
  #input: MessageNotificationsInput;
  /** A busy app is drawn some time after its session has changed. */
  isBusy = false;

  constructor(phone = new FakePhone()) {
    this.phone = phone;
    // Makes a subscribe function for one set of listeners, so each kind of receipt reaches its own
    // followers alone.
    const follow =
      <Listener>(listeners: Set<Listener>) =>
      (listener: Listener) => {
        listeners.add(listener);
        return () => listeners.delete(listener);
      };
    const messageReceptions: MessageReceptionSource = {
      subscribeLiveMessages: follow(this.#live),
      subscribeRecoveredMessages: follow(this.#recovered),
      subscribeApplications: follow(this.#applications),
    };
    this.#input = {
      session: this.session.controller,
      snapshot: this.session.snapshot,
      messageReceptions,
      preferences: preferences(),
      userId: "me",
      suppressedUserIds: new Set(),
      activeApplication: undefined,
      // The callbacks write to one list in the order of their calls, so a test can compare where
      // the app went as plain strings.
      onConversation: (id) => this.opened.push(id),
      onUnlistedChat: ({ conversationId }) => this.opened.push(`unlisted ${conversationId}`),
      onFriendRequests: () => this.opened.push("friend requests"),
      onGroupRequests: (groupId) => this.opened.push(`requests of ${groupId}`),
      onError: (issue) => this.issues.push(issue),
    };
    this.#notifications = new MessageNotifications(phone);
    this.draw();
    // Comes after the notifications exist, because subscribing calls the listener at once and so
    // draws a second time.
    this.session.subscribe(() => {
      if (!this.isBusy) this.draw();
    });
  }

  /**
   * Changes stay for later draws, except a snapshot: the session's own is spread last and wins.
   */
  draw(change: Partial<MessageNotificationsInput> = {}): void {
    this.#input = { ...this.#input, ...change, snapshot: this.session.snapshot };
    this.#notifications.update(this.#input);
  }

  leave(): void {
    this.#notifications.stop();
  }

  /** A message arrives: first in the session, then its receipt. */
  receive(fields: Partial<TextMessage>, recovered = false): void {
    // The session must hold the message before the receipt is heard. While isBusy is set, the
    // receipt arrives with the notifications still on the older snapshot.
    this.hold(fields);
    this.report(fields, recovered);
  }

  /**
   * Raises the unread count of the message's chat by one. A chat that isn't listed gets no row,
   * which leaves a message of an unlisted chat.
   */
  hold(fields: Partial<TextMessage>): void {
    const message = textMessage(fields);
    const { messages, conversations } = this.session.snapshot;
    this.session.change({
      messages: [...messages, message],
      conversations: conversations.map((row) =>
        row.id === message.conversationId ? { ...row, unreadCount: row.unreadCount + 1 } : row,
      ),
    });
  }

  /**
   * Needs just the ids and doesn't look into the session, so a receipt can also come before its
   * message or without it.
   */
  report(fields: Partial<TextMessage>, recovered = false): void {
    const { scopeKey, conversationId, clientMsgId } = textMessage(fields);
    for (const listener of recovered ? this.#recovered : this.#live) {
      listener({ scopeKey, conversationId, clientMsgId });
    }
  }

  request(receipt: Partial<ApplicationReceipt> = {}): void {
    for (const listener of this.#applications) {
      listener({
        scopeKey: scope.scopeKey,
        target: { kind: "friend-requests" },
        applicantId: "cid",
        requestedAtMs: 5,
        ...receipt,
      });
    }
  }
}
