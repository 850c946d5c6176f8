import { createApiClient } from "../../core/api/apiClient";
import type { ApiClient } from "../../core/api/contract";
import { mediaBodyBuffer } from "../../core/api/mediaBytes";
import type { InstanceDescriptor } from "../../core/kernel/instance";
import type { AuthSession } from "../../core/kernel/signInRecords";
import type { ChatMessage } from "../../core/messages/chatMessage";
import { SessionController } from "../../core/session/SessionController";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";
import { MemoryGroupJoinJournal } from "../../core/session/testing/MemoryGroupJoinJournal";
import { MemoryTextEditJournal } from "../../core/session/testing/MemoryTextEditJournal";
import { TEST_ORIGIN, TEST_PASSWORD, type TestService } from "../../e2e/testService";
import { NativeImClient } from "./NativeImClient";

/** One person with the whole program but its screens. */
export interface Person {
  id: string;
  account: Account;
  im: NativeImClient;
  session: SessionController;
  /** Resolves once the snapshot shows what was asked for. */
  until<Shown>(show: (snapshot: SessionSnapshot) => Shown): Promise<NonNullable<Shown>>;
  texts(): string[];
}

/** What outlives the program: the account, and what the device keeps of it. */
export interface Account {
  api: ApiClient;
  instance: InstanceDescriptor;
  auth: AuthSession;
  textEdits: MemoryTextEditJournal;
  groupJoins: MemoryGroupJoinJournal;
}

type Service = Pick<TestService, "fetch" | "library">;

export async function signUp(service: Service, displayName: string): Promise<Person> {
  const api = createApiClient({
    serverOrigin: TEST_ORIGIN,
    allowInsecureHttp: true,
    fetch: service.fetch,
    uploadTransport: (url, { onProgress: _, body, ...request }) =>
      service.fetch(url, { ...request, body: mediaBodyBuffer(body) }),
  });
  const instance = await api.discover();
  const auth = await api.register({
    requestId: crypto.randomUUID(),
    displayName,
    password: TEST_PASSWORD,
  });
  const textEdits = new MemoryTextEditJournal();
  const groupJoins = new MemoryGroupJoinJournal();
  return start(service, { api, instance, auth, textEdits, groupJoins });
}

/** Starts the program for an account; once more, when the one before was killed. */
export async function start(service: Service, account: Account): Promise<Person> {
  const { api, instance, auth, textEdits, groupJoins } = account;
  const im = new NativeImClient(async () => service.library(), memoryDevice(service.fetch));
  const session = new SessionController(im, {
    allowInsecureHttp: true,
    readGroupHistoryWindow: api.getGroupHistoryWindow,
    textEditJournal: textEdits,
    groupJoinJournal: groupJoins,
  });
  const person: Person = {
    id: auth.im.userId,
    account,
    im,
    session,
    until: (show) => until(session, show),
    texts: () => session.snapshot.messages.map(textOf),
  };
  await session.connect({ serverOrigin: TEST_ORIGIN, instance, auth });
  await person.until((snapshot) => snapshot.phase === "ready");
  return person;
}

export async function befriend(from: Person, to: Person): Promise<void> {
  await from.session.requestFriend({ userId: to.id, message: "Hi" });
  await to.session.listFriendApplications({ direction: "incoming", limit: 10 });
  await to.session.respondFriendApplication({ fromUserId: from.id, decision: "accept" });
}

export function textOf(message: ChatMessage): string {
  return message.kind === "text" ? message.text : message.kind;
}

/** A device whose files last as long as the test. */
function memoryDevice(fetch: typeof globalThis.fetch) {
  const files = new Map<string, string>();
  return {
    files: {
      documentDirectory: "file:///documents/",
      makeDirectory: async () => {},
      readText: async (path: string) => files.get(path),
      writeText: async (path: string, text: string) => void files.set(path, text),
      move: async (from: string, to: string) => void files.set(to, files.get(from) ?? ""),
    },
    sha256Hex: async (text: string) => String(text.length),
    randomUuid: () => crypto.randomUUID(),
    fetch,
  };
}

function until<Shown>(
  session: SessionController,
  show: (snapshot: SessionSnapshot) => Shown,
): Promise<NonNullable<Shown>> {
  return new Promise((resolve, reject) => {
    let stop: (() => void) | undefined;
    const timer = setTimeout(() => {
      stop?.();
      const { phase, error, messages } = session.snapshot;
      reject(
        new Error(`Never shown: ${JSON.stringify({ phase, error, texts: messages.map(textOf) })}`),
      );
    }, 4000);
    const look = (snapshot: SessionSnapshot) => {
      const shown = show(snapshot);
      if (!shown) return;
      clearTimeout(timer);
      stop?.();
      resolve(shown as NonNullable<Shown>);
    };
    stop = session.subscribe(look);
  });
}
