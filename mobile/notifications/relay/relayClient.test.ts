import { randomUUID } from "node:crypto";
import { afterEach, expect, it, vi } from "vitest";
import {
  createNativeRelayClient,
  parseNativeRelayConfiguration,
  type RelayTransport,
} from "./relayClient";
import { ledgerEntry, relayConfiguration } from "./relayFixtures";

afterEach(() => {
  vi.useRealTimers();
});

it.each([
  ["", false],
  ["https://relay.example", true],
  ["https://relay.example:8443", true],
  ["https://relay.example/", false],
  ["https://relay.example:443", false],
  ["https://Relay.example", false],
  ["https://me@relay.example", false],
  ["http://relay.example", false],
])("takes the relay %j: %s", (relayOrigin, isTaken) => {
  const parsed = parseNativeRelayConfiguration({ ...relayConfiguration, relayOrigin });
  expect(parsed !== undefined).toBe(isTaken);
});

it("takes no configuration with a part missing or too much", () => {
  const { appId: _, ...withoutApp } = relayConfiguration;
  expect(parseNativeRelayConfiguration(withoutApp)).toBeUndefined();
  expect(parseNativeRelayConfiguration({ ...relayConfiguration, more: 1 })).toBeUndefined();
  expect(parseNativeRelayConfiguration(undefined)).toBeUndefined();
});

/** A relay that gives one answer, and what it was asked. */
function relayThat(answer: () => Response | Promise<Response>) {
  const requests: { url: string; body: unknown }[] = [];
  const transport: RelayTransport = async (url, { body }) => {
    requests.push({ url, body: JSON.parse(body) });
    return answer();
  };
  return { client: createNativeRelayClient(relayConfiguration, transport), requests };
}

const json = (body: unknown) => Response.json(body);
const request = { grant: "grant", token: "token", ownerSecret: "s", serverOrigin: "https://a.b" };

it.each<[string, () => Response, string]>([
  ["fails", () => new Response("{}", { status: 500 }), "通知转发结果未确认。"],
  ["has nothing to say", () => new Response(null, { status: 204 }), "通知转发结果未确认。"],
  ["sends an empty text", () => new Response(""), "通知转发响应格式无效。"],
  [
    "sends too much",
    () => new Response("1".repeat(16_385), { status: 500 }),
    "通知转发响应超出限制。",
  ],
])("a relay that %s has bound nothing", async (_, answer, message) => {
  await expect(relayThat(answer).client.bind(request)).rejects.toThrow(message);
});

it("takes a receipt as the relay defines it, and nothing else", async () => {
  const receipt = { receipt: "receipt", bindingId: randomUUID(), revision: 1, expiresAtMs: 5 };
  const { client, requests } = relayThat(() => json(receipt));
  expect(await client.bind(request)).toEqual(receipt);
  expect(requests).toEqual([{ url: "https://relay.example/v1/bindings", body: request }]);
  await expect(
    relayThat(() => json({ ...receipt, more: 1 })).client.bind(request),
  ).rejects.toThrow();
});

it.each([
  [{ revoked: true }, true],
  [{ revoked: false }, false],
  [{ revoked: true, more: 1 }, false],
  [["revoked"], false],
])("a binding is revoked when the relay says %j: %s", async (reply, isRevoked) => {
  expect(await relayThat(() => json(reply)).client.revoke(ledgerEntry())).toBe(isRevoked);
});

it("tells no other relay a secret", async () => {
  const { client, requests } = relayThat(() => json({ revoked: true }));
  const entry = ledgerEntry({ relayOrigin: "https://other.example" });
  expect(await client.revoke(entry)).toBe(false);
  await expect(client.probe(entry, randomUUID())).rejects.toThrow("通知探测归属未确认。");
  expect(requests).toEqual([]);
});

it("sends nothing that is too long", async () => {
  const { client, requests } = relayThat(() => json({}));
  const long = { ...request, grant: "g".repeat(8192) };
  await expect(client.bind(long)).rejects.toThrow("通知转发请求超出限制。");
  expect(requests).toEqual([]);
});

it("sends one request at a time, one whose deadline has passed included", async () => {
  vi.useFakeTimers();
  let answer = (_: Response) => {};
  const { client } = relayThat(
    () =>
      new Promise<Response>((resolve) => {
        answer = resolve;
      }),
  );
  const first = client.revoke(ledgerEntry()).catch((failure: Error) => failure);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await first).toMatchObject({ code: "REQUEST_TIMEOUT" });
  await expect(client.revoke(ledgerEntry())).rejects.toThrow("通知转发请求仍未结束。");
  answer(json({ revoked: true }));
  await client.settled();
  const second = client.revoke(ledgerEntry());
  await vi.advanceTimersByTimeAsync(0);
  answer(json({ revoked: true }));
  expect(await second).toBe(true);
});
