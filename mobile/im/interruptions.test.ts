import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import type { ChatMessage } from "../../core/messages/chatMessage";
import type { OpenImLibrary } from "../../core/openim/library/library";
import type { OpenImTransport } from "../../core/openim/library/wire";
import { createOpenImLibrary } from "../../platform/openim/createOpenImLibrary";
import { directFetch } from "../../server/answer";
import { Hub } from "../../server/Hub";
import { directTransport } from "../../server/im/service";
import { befriend, type Person, signUp, textOf } from "./peopleFixtures";

const MESSAGES = 500;
const CUTS = 20;

it("loses and doubles no text and no notice while connections break and the server restarts", async () => {
  const dataDir = await mkdtemp(join(tmpdir(), "interruptions-"));
  let hub = new Hub({ dataDir });
  const libraries: OpenImLibrary[] = [];
  const transport: OpenImTransport = {
    connect: (address, handlers) => directTransport(hub).connect(address, handlers),
  };
  const service = {
    fetch: ((input, init) => directFetch(hub)(input, init)) as typeof fetch,
    library: () => {
      const library = createOpenImLibrary({ transport });
      libraries.push(library);
      return library;
    },
  };
  const cut = async () => {
    await pause(Math.random() * 4);
    for (const connection of hub.connections.all()) connection.close();
    await pause(Math.random() * 20);
    // The devices notice that the network is back, and need not wait for their next attempt.
    for (const library of libraries) await library.networkStatusChanged();
  };
  const [ann, ben] = await Promise.all([signUp(service, "Ann"), signUp(service, "Ben")]);
  await befriend(ann, ben);
  const recipient = { kind: "user" as const, id: ben.id };
  const { id: conversationId } = await ann.session.openConversation(recipient);
  await ben.session.openConversation({ kind: "user", id: ann.id });
  const noticed: string[] = [];
  ben.im.subscribeLiveMessages(({ clientMsgId }) => noticed.push(clientMsgId));
  ben.im.subscribeRecoveredMessages(({ clientMsgId }) => noticed.push(clientMsgId));

  const expected = Array.from({ length: MESSAGES }, (_, index) => `text ${index}`);
  const cutAt = new Set(Array.from({ length: CUTS }, () => Math.floor(Math.random() * MESSAGES)));
  for (const [index, text] of expected.entries()) {
    const sending = sendSurely(ann, { conversationId, recipient, text });
    if (cutAt.has(index)) await cut();
    if (index === MESSAGES / 2) {
      hub.close();
      hub = new Hub({ dataDir });
    }
    await sending;
  }

  const isComplete = ({ messages }: { messages: readonly ChatMessage[] }) =>
    messages.filter(({ kind }) => kind === "text").length >= MESSAGES;
  for (const person of [ann, ben]) {
    await person.until(isComplete);
    const texts = person.session.snapshot.messages.filter(({ kind }) => kind === "text");
    expect(texts.map(textOf)).toEqual(expected);
  }
  // Each is worth one notice, however it came.
  const received = ben.session.snapshot.messages.filter(({ senderId }) => senderId === ann.id);
  const sent = received.filter(({ kind }) => kind === "text");
  expect(noticed.sort()).toEqual(sent.map(({ clientMsgId }) => clientMsgId).sort());
  await Promise.all([ann.session.logout(), ben.session.logout()]);
  hub.close();
  await rm(dataDir, { recursive: true });
}, 120_000);

type Draft = Parameters<Person["session"]["sendText"]>[0];

/** Sends a text as a person does: waits for the connection, and retries what is offered for retry. */
async function sendSurely(person: Person, draft: Draft): Promise<void> {
  const { session } = person;
  let clientMsgId = "";
  for (;;) {
    await person.until(({ phase }) => phase === "ready");
    const known = session.messageById(draft.conversationId, clientMsgId);
    if (known?.status === "server-confirmed") return;
    try {
      if (known?.kind === "text" && known.status === "failed") await session.retryText(known);
      else if (!known) {
        await session.sendText(draft, (id) => {
          clientMsgId = id;
        });
      }
    } catch {
      // The snapshot tells what became of it.
    }
    await pause(1);
  }
}

function pause(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
