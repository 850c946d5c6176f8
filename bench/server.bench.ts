/*
 * Starts a server on 5,000 chats and times what a client waits for: the start, sign-in, first
 * sync, the whole chat list and a history page. These steps run one after the other, as each needs
 * the one before, and become shares of the client's deadlines. Afterwards 50 new clients write to
 * each other in pairs; their speed is printed but isn't among the measurements returned.
 */
import { randomUUID } from "node:crypto";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { AuthSession } from "../core/kernel/signInRecords";
import { directConversationID } from "../core/openim/library/conversationIds";
import type { OpenImLibrary } from "../core/openim/library/library";
import { MessageType } from "../core/openim/library/values";
import { connectLibrary, localEndpoints } from "../e2e/connectLibrary";
import { startServer } from "../server/listen";
import { fillServer, OWNER, PASSWORD, userID } from "./crowdedServer";
import type { Measurement } from "./Measurement";

const CONVERSATIONS = 5000;
const MESSAGES_EACH = 40;
const CLIENTS = 50;
const TEXTS_EACH = 200;

/** What the client allows before it gives up. */
const READ_DEADLINE_MS = 12_000;
const SYNC_DEADLINE_MS = 15_000;

/** A full server against the deadlines of its clients, and how fast texts travel. */
export async function run(): Promise<Measurement[]> {
  const dataDir = await mkdtemp(join(tmpdir(), "pelio-bench-"));
  await fillServer(dataDir, {
    conversations: CONVERSATIONS,
    messagesEach: MESSAGES_EACH,
    unread: true,
  });
  // Only the start is timed, not the filling: the folder already holds 5,000 × 40 = 200,000
  // messages.
  const opened = await timed(() =>
    startServer({ port: 0, host: "127.0.0.1", dataDir, webDir: dataDir }),
  );
  const server = opened.result;
  try {
    const signedIn = await timed(() => signIn(server.origin, "login", { username: "owner" }));
    const synced = await timed(() => connect(server.origin, signedIn.result));
    const library = synced.result;
    const listed = await timed(() => readChatList(library));
    // Asks for up to 100 messages, more than the 40 in this chat, so one page has room for all.
    const read = await timed(() =>
      library.getAdvancedHistoryMessageList({
        conversationID: directConversationID(OWNER, userID(1)),
        startClientMsgID: "",
        count: 100,
        viewType: 0,
      }),
    );
    // The owner leaves first, so that its client takes no part in the timing of the texts.
    await library.logout();
    // 50 × 200 = 10,000 texts; if they took 4,000 ms, the line below would print 2,500 a second.
    const texts = CLIENTS * TEXTS_EACH;
    const sent = await sendTexts(server.origin);
    const show = ({ ms }: { ms: number }) => `${Math.round(ms)} ms`;
    console.log(
      `local server, ${CONVERSATIONS} chats with ${CONVERSATIONS * MESSAGES_EACH} messages: ` +
        `start ${show(opened)}, sign-in ${show(signedIn)}, first sync ${show(synced)}, ` +
        `whole chat list ${show(listed)}, history page ${show(read)}; ` +
        `${Math.round((texts * 1000) / sent.ms)} texts a second with ${CLIENTS} clients`,
    );
    // A new client waits for both in a row, so their sum is held against the one sync deadline.
    const firstMinute = signedIn.ms + synced.ms;
    return [
      measured("server start / read deadline", opened.ms / READ_DEADLINE_MS),
      measured("sign-in and first sync / sync deadline", firstMinute / SYNC_DEADLINE_MS),
      measured("whole chat list / read deadline", listed.ms / READ_DEADLINE_MS),
      measured("history page / read deadline", read.ms / READ_DEADLINE_MS),
    ];
  } finally {
    await server.close();
    await rm(dataDir, { recursive: true });
  }
}

/** "Far below" the deadline, on slower machines too. */
function measured(name: string, ratio: number): Measurement {
  // A step that takes 6,000 of 12,000 ms gives a ratio of 0.5, exactly the aim.
  return { name, ratio, aim: 0.5 };
}

async function timed<Result>(step: () => Promise<Result>): Promise<{ ms: number; result: Result }> {
  const start = performance.now();
  const result = await step();
  return { ms: performance.now() - start, result };
}

/**
 * The names differ by path: login sends a username, registering a request ID and a display name.
 * The password is the same for all accounts.
 */
async function signIn(
  origin: string,
  path: "login" | "register",
  names: Record<string, string>,
): Promise<AuthSession> {
  const body = JSON.stringify({ ...names, password: PASSWORD });
  const response = await fetch(`${origin}/v1/auth/${path}`, { method: "POST", body });
  return (await response.json()) as AuthSession;
}

const connect = (origin: string, { im }: AuthSession): Promise<OpenImLibrary> =>
  connectLibrary(localEndpoints(origin), im);

/**
 * Pages are fetched one after the other, as offsets 0 to 4,900 in 50 calls.
 */
async function readChatList(library: OpenImLibrary): Promise<void> {
  for (let offset = 0; offset < CONVERSATIONS; offset += 100) {
    await library.getConversationListSplit({ offset, count: 100 });
  }
}

/** Pairs of friends write to each other, a few texts at a time; ends when all have arrived. */
async function sendTexts(origin: string): Promise<{ ms: number }> {
  const clients = await Promise.all(
    Array.from({ length: CLIENTS }, async (_, index) => {
      const names = { requestId: randomUUID(), displayName: `Client ${index}` };
      const auth = await signIn(origin, "register", names);
      return { id: auth.im.userId, library: await connect(origin, auth) };
    }),
  );
  // Flips the lowest bit, which pairs 0 with 1, 2 with 3 and so on. `CLIENTS` must be even, or the
  // last one has no peer.
  const peerOf = (index: number) => clients[index ^ 1] as (typeof clients)[number];
  for (const [index, { id, library }] of clients.entries()) {
    // One request makes a pair friends, so only the even client asks and the odd one accepts. All
    // this happens before the clock starts.
    if (index % 2 === 1) continue;
    await library.addFriend({ toUserID: peerOf(index).id, reqMsg: "" });
    await peerOf(index).library.acceptFriendApplication({ toUserID: id, handleMsg: "" });
  }
  const sent = await timed(() =>
    Promise.all(
      clients.map(async ({ library }, index) => {
        // `map` runs each callback up to its first await, and sending comes after one. So all
        // clients are listening before the first text leaves.
        const arrived = countTexts(library);
        const recvID = peerOf(index).id;
        for (let text = 0; text < TEXTS_EACH; text += 1) {
          const message = await library.createTextMessage(`Text ${text}`);
          // Each client waits for one text before it sends the next, so at most 50 are being sent
          // at once.
          await library.sendMessage({ recvID, groupID: "", message });
        }
        // Keeps the clock running until this client has also received all 200 texts of its peer.
        await arrived;
      }),
    ),
  );
  await Promise.all(clients.map(({ library }) => library.logout()));
  return sent;
}

function countTexts(library: OpenImLibrary): Promise<void> {
  return new Promise((resolve) => {
    let count = 0;
    library.on("OnRecvNewMessages", (messages) => {
      // One event can bring several messages. Those of other types are left out, as they would end
      // the count too early.
      count += messages.filter(({ contentType }) => contentType === MessageType.TextMessage).length;
      if (count === TEXTS_EACH) resolve();
    });
  });
}
