import type { TextMessage } from "../../messages/chatMessage";
import { SessionController } from "../SessionController";
import type {
  ConnectInput,
  SessionControllerOptions,
  SessionPhase,
} from "../state/SessionSnapshot";
import { FakeImClient } from "./FakeImClient";

export const INSTANCE_ID = "11111111-1111-4111-8111-111111111111";
export const SCOPE_KEY = JSON.stringify(["https://chat.example", INSTANCE_ID, "account-me"]);

export function signedIn(capabilities: Record<string, unknown> = {}): ConnectInput {
  const instance = {
    schemaVersion: 1,
    instanceId: INSTANCE_ID,
    name: "Test",
    registration: "open",
    clientCompatibility: { minProtocolVersion: 1 },
    capabilities: { groupAdmissionProtocol: 1, groupMentionsProtocol: 1, ...capabilities },
    im: { apiUrl: "https://chat.example/im", wsUrl: "wss://chat.example/im" },
  };
  const auth = {
    accessToken: "access",
    expiresAt: Date.now() + 3_600_000,
    user: { id: "account-me", username: "me_user", displayName: "Me", openImUserId: "me" },
    im: { token: "token", userId: "me" },
  };
  return { serverOrigin: "https://chat.example", instance, auth };
}

export interface TestSession {
  im: FakeImClient;
  session: SessionController;
  /** Every phase that was published, repeated ones once. */
  phases: SessionPhase[];
}

export function createSession(options: SessionControllerOptions = {}): TestSession {
  const im = new FakeImClient();
  const session = new SessionController(im, options);
  const phases: SessionPhase[] = [];
  session.subscribe(({ phase }) => {
    if (phases.at(-1) !== phase) phases.push(phase);
  });
  return { im, session, phases };
}

/** A session that is "ready" and has listed its chats. */
export async function createReadySession(
  options: SessionControllerOptions = {},
  prepare: (im: FakeImClient) => void = (im) => im.addChat({ id: "chat-peer" }),
): Promise<TestSession> {
  const created = createSession(options);
  prepare(created.im);
  await created.session.connect(signedIn());
  created.im.emitReady();
  await created.session.listConversations({ limit: 100 });
  return created;
}

export function text(fields: Partial<TextMessage> = {}): TextMessage {
  const clientMsgId = fields.clientMsgId ?? "m1";
  return {
    scopeKey: SCOPE_KEY,
    conversationId: "chat-peer",
    clientMsgId,
    serverMsgId: `server-${clientMsgId}`,
    senderId: "peer",
    recipient: { kind: "user", id: "peer" },
    sentAtMs: 1000,
    sequence: 1,
    status: "server-confirmed",
    kind: "text",
    text: "hello",
    ...fields,
  };
}

export function operationId(number: number): string {
  return `00000000-0000-4000-8000-${String(number).padStart(12, "0")}`;
}
