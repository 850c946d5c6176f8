import { afterAll, beforeAll, expect, it } from "vitest";
import { createReplyReference, type TextMessage } from "../../core/messages/chatMessage";
import type { ImRecipient } from "../../core/messages/recipient";
import { forwardMessages } from "../../core/session/forwarding";
import type { SendTextInput } from "../../core/session/state/ImClient";
import { createTestService, TEST_PASSWORD } from "../../e2e/testService";
import { inQuickTime, Line, pass } from "./lineFixtures";
import { type Account, befriend, type Person, signUp, start } from "./peopleFixtures";

/*
 * What somebody makes × what happens meanwhile: it arrives once, or is still there to be sent again. Each Ann makes one
 * thing in each of her groups, and then one thing happens to all of them.
 */

/** Long after whatever follows from what somebody did. */
const SETTLED_MS = 3000;
const ROWS = ["Row 1", "Row 2", "Row 3"];

const service = createTestService({ now: () => Date.now() });
let ben: Person;

/** A group of Ben and Ann, in which Ann makes one thing. */
interface Place {
  readonly conversationId: string;
  readonly recipient: ImRecipient;
  /** Ben's first message, and hers. */
  readonly old: TextMessage;
  readonly own: TextMessage;
  /** What Ann does when she sees that it has not gone. */
  again?: () => Promise<unknown>;
  /** She was told, or it is there still. */
  isKept?: boolean;
}

class Ann {
  readonly line = new Line(service.hub);
  readonly places = new Map<string, Place>();
  readonly rows: TextMessage[] = [];
  person!: Person;

  /** Ben's message, as Ann has it. */
  async receive(recipient: ImRecipient, text: string): Promise<TextMessage> {
    const his = recipient.kind === "group" ? recipient : { ...recipient, id: this.person.id };
    const { id: conversationId } = await ben.session.openConversation(his);
    const sent = await ben.session.sendText({ conversationId, recipient: his, text });
    await pass(SETTLED_MS);
    const { id: hers } = await this.person.session.openConversation(recipient);
    return this.person.session.messageById(hers, sent.clientMsgId) as TextMessage;
  }

  async meet(name: string): Promise<void> {
    const { session, id: userId } = this.person;
    const request = { clientRequestId: crypto.randomUUID(), name, memberUserIds: [userId] };
    const { id } = await ben.session.createGroup(request);
    await pass(SETTLED_MS);
    const recipient = { kind: "group" as const, id };
    const { id: conversationId } = await session.openConversation(recipient);
    const old = await this.receive(recipient, "Old");
    const own = await session.sendText({ conversationId, recipient, text: "Own" });
    this.places.set(name, { conversationId, recipient, old, own: own as TextMessage });
  }

  async send(place: Place, more: Partial<SendTextInput> = {}): Promise<void> {
    const { conversationId, recipient } = place;
    const draft = { conversationId, recipient, text: "Made", ...more };
    let isCreated = false;
    const created = () => {
      isCreated = true;
    };
    await this.person.session.sendText(draft, created).catch(() => {
      // What is no message yet stays where it was written.
      if (!isCreated) place.again = () => this.person.session.sendText(draft);
    });
  }

  async startAnew(account: Account): Promise<void> {
    this.line.endProgram();
    this.person = await start(this.line, account);
    const { session } = this.person;
    await session.listConversations({ limit: 30 });
    for (const { conversationId } of this.places.values()) {
      await session.loadHistory({ conversationId, limit: 30 });
    }
  }

  async sendAgain(place: Place): Promise<void> {
    const { session } = this.person;
    const isUnsent = ({ conversationId, status }: TextMessage) =>
      conversationId === place.conversationId && status === "failed";
    const unsent = session.snapshot.messages.filter((message) => message.kind === "text");
    const tries = unsent.filter(isUnsent).map((message) => () => session.retryText(message));
    if (place.again) tries.push(place.again as (typeof tries)[number]);
    for (const repeat of tries) {
      await repeat().catch(() => {
        place.isKept = true;
      });
    }
  }
}

const MADE: Record<string, (ann: Ann, place: Place) => Promise<unknown>> = {
  text: (ann, place) => ann.send(place),
  reply: (ann, place) => ann.send(place, { replyTo: createReplyReference(place.old) }),
  mention: (ann, place) => {
    const mentions = [{ kind: "user" as const, userId: ben.id, displayName: "Ben" }];
    return ann.send(place, { text: "@Ben Made", mentions });
  },
  edit: (ann, place) => {
    // The chat offers it for as long as the result is not known.
    place.again = () => ann.person.session.reconcileTextEdit(place.own);
    return ann.person.session.editTextMessage(place.own, "Made").then(() => {
      place.again = undefined;
    });
  },
  "forwarded row": async ({ person: { session, account }, rows }, place) => {
    const { scope, generation } = session.snapshot;
    const { failed, cancelled } = await forwardMessages(
      {
        api: account.api,
        session,
        target: { id: place.conversationId, recipient: place.recipient },
        messages: rows,
        scopeKey: scope?.scopeKey ?? "",
        generation,
        signal: new AbortController().signal,
      },
      async () => new Uint8Array(),
      () => crypto.randomUUID(),
    );
    if (failed > 0 || cancelled) place.isKept = true;
  },
};

const breakAfter = async ({ line }: Ann, ms: number, meanwhile?: () => Promise<unknown>) => {
  await pass(ms);
  line.isAway = true;
  await meanwhile?.();
  // Longer than anybody waits for an answer.
  await pass(20 * SETTLED_MS);
  line.isAway = false;
};
const inEach = ({ places }: Ann, act: (place: Place) => Promise<unknown>) =>
  Promise.all([...places.values()].map(act));

/** A way to the server takes 150 ms, and another one back. */
const MEANWHILE: Record<string, (ann: Ann) => Promise<unknown>> = {
  "nothing else": async () => undefined,
  "the line breaks before the server has it": (ann) => breakAfter(ann, 50),
  "the line breaks before the answer": (ann) => breakAfter(ann, 200),
  "the line breaks halfway": (ann) => breakAfter(ann, 400),
  "the quoted message is taken back": (ann) =>
    breakAfter(ann, 50, () =>
      inEach(ann, async ({ old: { conversationId, clientMsgId } }) => {
        const quoted = ben.session.messageById(conversationId, clientMsgId);
        await ben.session.revokeMessage(quoted as TextMessage);
      }),
    ),
  "the chat is being cleared": (ann) =>
    inEach(ann, ({ conversationId }) => ann.person.session.deleteConversation(conversationId)),
  "the group is left": async (ann) => {
    await pass(50);
    await inEach(ann, ({ recipient }) => ann.person.session.quitGroup(recipient.id));
  },
  "the group is dismissed": async (ann) => {
    await pass(50);
    await inEach(ann, ({ recipient }) => ben.session.dismissGroup(recipient.id));
  },
  "the app starts anew": async (ann) => {
    await pass(50);
    await ann.startAnew(ann.person.account);
  },
  "the sign-in ends, and she signs in again": async (ann) => {
    await pass(50);
    const { account, session, until } = ann.person;
    const { api } = account;
    const username = account.auth.user.displayName;
    const auth = await api.login({ username, password: TEST_PASSWORD });
    const { items } = await api.listDevices({ limit: 8 });
    for (const { id, current } of items) if (!current) await api.revokeDevice(id);
    await until(({ phase }) => phase === "auth-expired");
    await session.logout({ preserveTextEditIntents: true, preserveGroupJoinIntents: true });
    await ann.startAnew({ ...account, auth });
  },
};

const outcomes = new Map<string, readonly string[]>();
const wanted = (made: string) =>
  made === "forwarded row" ? ROWS : [made === "mention" ? "@Ben Made" : "Made"];

async function play(meanwhile: string, ann: Ann): Promise<void> {
  await befriend(ben, ann.person);
  const direct = { kind: "user" as const, id: ben.id };
  for (const row of ROWS) ann.rows.push(await ann.receive(direct, row));
  for (const name of Object.keys(MADE)) await ann.meet(name);
  await pass(SETTLED_MS);
  ann.line.delayMs = 150;
  const happening = MEANWHILE[meanwhile]?.(ann);
  // Whatever a program was doing when it ended has no end.
  for (const [name, place] of ann.places) MADE[name]?.(ann, place).catch(() => undefined);
  await happening;
  await pass(10 * SETTLED_MS);
  for (const place of ann.places.values()) await ann.sendAgain(place);
  await pass(SETTLED_MS);
  for (const [name, { conversationId, isKept }] of ann.places) {
    // A group that is dismissed has no history any more.
    await ben.session.loadHistory({ conversationId, limit: 30 }).catch(() => undefined);
    const arrived = ben.session.snapshot.messages.flatMap((message) => {
      const isHers = message.senderId === ann.person.id && message.kind === "text";
      const isNew = isHers && message.conversationId === conversationId && message.text !== "Own";
      return isNew ? message.text : [];
    });
    const mayStay = isKept && meanwhile.startsWith("the group is ");
    const kept = wanted(name).filter((text) => mayStay && !arrived.includes(text));
    outcomes.set(`${name}, ${meanwhile}`, [...arrived, ...kept]);
  }
}

beforeAll(async () => {
  await inQuickTime(async () => {
    ben = await signUp(new Line(service.hub), "Ben");
    const anns = new Map<string, Ann>();
    for (const name of Object.keys(MEANWHILE)) {
      const ann = new Ann();
      ann.person = await signUp(ann.line, name);
      anns.set(name, ann);
    }
    await Promise.all([...anns].map(([name, ann]) => play(name, ann)));
  });
});
afterAll(() => service.close());

const combinations = Object.keys(MEANWHILE)
  .flatMap((meanwhile) => Object.keys(MADE).map((made) => [made, meanwhile] as const))
  // A row that is being forwarded ends with the program.
  .filter(([made, meanwhile]) => made !== "forwarded row" || meanwhile !== "the app starts anew");

it.each(combinations)("%s, %s", (made, meanwhile) => {
  expect(outcomes.get(`${made}, ${meanwhile}`)).toEqual(wanted(made));
});
