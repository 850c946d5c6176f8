import { randomUUID } from "node:crypto";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createApiClient } from "../core/api/apiClient";
import type { ApiClient, RelayOperation } from "../core/api/contract";
import {
  RelayConfirmationSchema,
  type RelayGrantRequest,
  RelayGrantSchema,
  RelayRevocationSchema,
  RelayStatusSchema,
} from "../core/api/relayRecords";
import { directConversationID } from "../core/openim/library/conversationIds";
import {
  createTestService,
  TEST_ORIGIN,
  TEST_PASSWORD,
  type TestService,
  type TestUser,
} from "../e2e/testService";
import { relayEventId } from "./home/pushRelay";
import { openSession } from "./home/sessions";

let service: TestService;
let ann: TestUser;
let ben: TestUser;
let post: (operation: RelayOperation, body: unknown) => Promise<unknown>;

beforeEach(async () => {
  service = createTestService();
  ann = await service.user("Ann");
  ben = await service.user("Ben");
  await service.befriend(ann, ben);
  post = (await signIn("Ann")).captureNotificationRelaySession().post;
});
afterEach(() => service.close());

async function signIn(username: string): Promise<ApiClient> {
  const { fetch } = service;
  const options = { serverOrigin: TEST_ORIGIN, allowInsecureHttp: true, platform: "android" };
  const client = createApiClient({ ...options, fetch } as Parameters<typeof createApiClient>[0]);
  await client.discover();
  await client.login({ username, password: TEST_PASSWORD });
  return client;
}

const request = (change: Partial<RelayGrantRequest> = {}): RelayGrantRequest => ({
  bindingId: randomUUID(),
  expectedRevision: 0,
  installationId: randomUUID(),
  appId: "chat.pelio.app",
  provider: "fcm",
  environment: "production",
  notificationIdentityProtocol: 1,
  ...change,
});

async function bind(input: RelayGrantRequest) {
  const { grant, revision } = RelayGrantSchema.parse(await post("grant", input));
  RelayConfirmationSchema.parse(await post("confirm", { receipt: grant }));
  return { bindingId: input.bindingId, revision };
}

const NOT_FOUND = { status: 404, serverCode: "PUSH_RELAY_NOT_FOUND" };

test("a binding is granted, confirmed, renewed and revoked", async () => {
  const input = request();
  const { bindingId } = await bind(input);
  await expect(post("grant", input)).rejects.toMatchObject({ serverCode: "PUSH_RELAY_CONFLICT" });
  await bind({ ...input, expectedRevision: 1 });
  const status = async () => RelayStatusSchema.parse(await post("status", { bindingId }));
  expect(await status()).toMatchObject({ revision: 2, state: "registered" });
  await expect(post("revoke", { bindingId, revision: 1 })).rejects.toMatchObject(NOT_FOUND);
  RelayRevocationSchema.parse(await post("revoke", { bindingId, revision: 2 }));
  expect(await status()).toMatchObject({ revision: 2, state: "revoked" });
});

test("an account has only so many bindings and sign-ins, and the newest ones work", async () => {
  for (let count = 0; count < 70; count += 1) await post("grant", request());
  const { bindingId } = await bind(request());
  expect(await post("status", { bindingId })).toMatchObject({ state: "registered" });
  expect(service.hub.tables.relayBinding.of(ann.id).size).toBe(64);

  for (let count = 0; count < 1000; count += 1) openSession(service.hub, ann.id, "web");
  await expect(post("status", { bindingId })).rejects.toThrow();
  await signIn("Ann");
  expect(service.hub.tables.session.marked(ann.id)).toHaveLength(1000);
});

test("a grant that was cancelled before it came is never given", async () => {
  const input = request();
  const { bindingId } = input;
  await post("revoke", { bindingId, revision: 1, cancelGrant: input });
  await expect(post("grant", input)).rejects.toMatchObject({ serverCode: "PUSH_RELAY_CONFLICT" });
});

test("only the account itself learns what an event stands for, after a new sign-in too", async () => {
  const binding = await bind(request());
  const { clientMsgID } = await ben.send({ user: ann.id }, "Hello");
  const conversationId = directConversationID(ann.id, ben.id);
  const { instanceId } = service.hub.instance;
  const eventId = relayEventId(instanceId, binding, conversationId, clientMsgID);
  const event = { ...binding, eventId };
  const locator = { conversationId, clientMsgId: clientMsgID };
  expect(await post("resolve", event)).toEqual(locator);

  const again = (await signIn("Ann")).captureNotificationRelaySession();
  expect(await again.post("recover", event)).toEqual(locator);
  await expect(again.post("resolve", event)).rejects.toMatchObject(NOT_FOUND);
  const other = (await signIn("Ben")).captureNotificationRelaySession();
  await expect(other.post("recover", event)).rejects.toMatchObject(NOT_FOUND);
  await expect(post("recover", { ...event, eventId: randomUUID() })).rejects.toMatchObject(
    NOT_FOUND,
  );

  // What was read is known only as a notification that is still shown.
  await ann.im.markConversationMessageAsRead(conversationId);
  await expect(post("resolve", event)).rejects.toMatchObject(NOT_FOUND);
  expect(await post("resolve-presented", event)).toEqual(locator);
});
