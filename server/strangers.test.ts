import { randomUUID } from "node:crypto";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  createTestService,
  TEST_ORIGIN,
  TEST_PASSWORD,
  type TestService,
} from "../e2e/testService";
import { answer } from "./answer";
import { createAccount } from "./home/accounts";
import { sessionsOf } from "./home/sessions";
import { hashPassword } from "./secrets";

/** Who gets an account, and who gets into one. */

let service: TestService;
beforeEach(() => {
  service = createTestService();
});
afterEach(() => service.close());

/** A request from somewhere, without an account. */
async function post(path: string, body: object, address = "192.0.2.1") {
  const init = { method: "POST", body: JSON.stringify(body) };
  const response = await answer(service.hub, new Request(TEST_ORIGIN + path, init), address);
  return { status: response.status, record: await response.json() };
}

const registration = (displayName: string) => ({
  requestId: randomUUID(),
  displayName,
  password: TEST_PASSWORD,
});
const register = (displayName: string, address?: string) =>
  post("/v1/auth/register", registration(displayName), address);

test("the old password opens nothing once the new one holds", async () => {
  const input = registration("Ann");
  const { record } = await post("/v1/auth/register", input);
  const { username } = record.user;
  const old = { username, password: TEST_PASSWORD };
  const deletion = () => ({ id: randomUUID(), secret: "s".repeat(64), confirm: "DELETE", ...old });
  const uses: [string, () => object, number][] = [
    ["/v1/auth/login", () => old, 401],
    ["/v1/safety/public-deletion", deletion, 401],
    ["/v1/auth/register", () => input, 409],
  ];
  const [account] = service.hub.tables.account.marked(`username ${username}`);
  if (!account) throw new Error("No account");
  const { order: _, ...before } = account;
  for (const [path, body, refusal] of uses) {
    service.hub.store.put("account", account.userID, "", before);
    service.hub.save();
    let isChanged = false;
    const change = { currentPassword: TEST_PASSWORD, newPassword: "new password" };
    const headers = { authorization: `Bearer ${record.accessToken}` };
    const init = { method: "POST", headers, body: JSON.stringify(change) };
    const changing = service.fetch(`${TEST_ORIGIN}/v1/account/password`, init).then(({ ok }) => {
      isChanged = ok;
    });
    let last: number | undefined;
    // One of them is under way when the password changes.
    while (!isChanged) last = (await post(path, body(), "")).status;
    await changing;
    expect([path, last]).toEqual([path, refusal]);
    expect(sessionsOf(service.hub, account.userID)).toHaveLength(1);
  }
});

test("all addresses of an IPv6 line together guess as slowly as one", async () => {
  await service.register("Ann");
  const guess = async (network: number) => {
    const start = performance.now();
    const wrong = { username: "Ann", password: "wrong horse" };
    await post("/v1/auth/login", wrong, `2001:db8:7:${network.toString(16)}::1`);
    return performance.now() - start;
  };
  for (let network = 0; network < 5; network += 1) await guess(network);
  expect(await guess(0xffff)).toBeGreaterThan(900);
});

test("a network gets a hundred new accounts a day", async () => {
  const told = vi.spyOn(console, "error").mockReturnValue();
  const { allowance } = service.hub;
  for (let made = 0; made < 99; made += 1) allowance.take("2001:db8:7", "accounts", 0);
  const input = registration("Ann");
  const first = await post("/v1/auth/register", input, "2001:db8:7::1");
  expect((await register("Ann", "2001:db8:7::1")).status).toBe(429);
  expect(told.mock.calls).toEqual([[expect.stringContaining("2001:db8:7")]]);
  told.mockRestore();
  const again = await post("/v1/auth/register", input, "2001:db8:7:1::1");
  expect(again.record.user).toEqual(first.record.user);
  expect((await register("Ben", "2001:db8:8::1")).status).toBe(200);
});

test("a registration that is refused does not count", async () => {
  const { allowance } = service.hub;
  await register("Ann");
  for (let made = 0; made < 98; made += 1) allowance.take("192.0.2.1", "accounts", 0);
  expect((await register("Ann")).status).toBe(409);
  expect((await register("Ben")).status).toBe(200);
  expect((await register("Cleo")).status).toBe(429);
});

test("nobody gets a name that looks like another person's", async () => {
  const { record } = await register("Emma Stone");
  const { username } = record.user;
  const names = [
    ["Emma  Stone", 409],
    ["emma \u200b stone", 409],
    ["Emma\u2800Stone", 409],
    ["Emma\u3164Stone", 409],
    [`@${username}`, 409],
    [`\uff20${username.toUpperCase()} `, 409],
    ["\u0415mma St\u03bfne", 409],
    ["Emma St\u2c9f\u05c4ne", 409],
    ["Emma St\u0c02ne", 409],
    ["Anna", 200],
    ["Анна", 200],
    ["Anna-Мария", 200],
    ["Ян", 200],
    ["\u0410nna", 409],
    ["\u0391nna", 409],
    ["Анн\u0061", 409],
    ["An\u0578a", 409],
    ["\ua4eenna", 409],
    ["Ann\u0740a", 409],
    ["\u13aa\u0740nna", 409],
    ["Anna\ufb37", 409],
    ["\u0531նի", 200],
    ["Ann\u1ea1", 200],
    ["Anna\u0007", 400],
    ["Neil", 200],
    ["NeiI", 409],
    ["Nei\u04cf", 409],
    ["Mike", 200],
    ["\u041c\u0406\u041a\u0415", 409],
    ["Ann\u0430\u0740", 409],
    ["Clara", 200],
    ["\u03f9lara", 409],
    ["Arne", 200],
    ["Ame", 200],
    ["ดิว", 200],
    ["คิว", 200],
    ["ဝေဝေ", 200],
    ["ဝါဝါ", 200],
    ["ဝႃဝႃ", 200],
    ["אוֹרי", 200],
    ["אוּרי", 200],
    ["ߝߊߕߊ", 200],
    ["ߝߊ߲ߕߊ", 200],
    ["اقبال", 200],
    ["اٟقبال", 200],
    ["EmmaStone", 200],
    ["@emma", 200],
  ] as const;
  for (const [name, status] of names) {
    expect([name, (await register(name)).status]).toEqual([name, status]);
  }
  const { requestId: _, ...chosen } = registration("Another");
  for (const [username, status] of [
    ["emma", 409],
    ["emil_o", 200],
    ["emi1_0", 409],
  ] as const) {
    const input = { ...chosen, displayName: `Another ${status}`, username };
    expect([username, (await post("/v1/auth/register", input)).status]).toEqual([username, status]);
  }
});

test("two who have alike names from before sign in, each with the own", async () => {
  const names = ["Emma Stone", "Emma  Stone"];
  for (const displayName of names) {
    const password = await hashPassword(TEST_PASSWORD);
    createAccount(service.hub, { displayName, password, acceptedRevision: 0 });
  }
  for (const name of names) {
    const input = { username: name.toUpperCase(), password: TEST_PASSWORD };
    const { record } = await post("/v1/auth/login", input);
    expect(record.user.displayName).toBe(name);
    const headers = { authorization: `Bearer ${record.accessToken}` };
    const profile = { username: record.user.username, displayName: name };
    const init = { method: "POST", headers, body: JSON.stringify(profile) };
    expect((await service.fetch(`${TEST_ORIGIN}/v1/account/profile`, init)).status).toBe(200);
  }
});

test("requests that never end don't fill the memory, and whoever signs in meanwhile gets in", async () => {
  await register("Ann");
  const part = new Uint8Array(64_000);
  let refused = 0;
  for (let sent = 0; sent < 1200; sent += 1) {
    const body = new ReadableStream({ start: (controller) => controller.enqueue(part) });
    const init = { method: "POST", body, duplex: "half" } as RequestInit;
    const request = new Request(`${TEST_ORIGIN}/v1/auth/login`, init);
    void answer(service.hub, request, "192.0.2.1").then(({ status }) => {
      if (status === 503) refused += 1;
    });
  }
  const login = { username: "Ann", password: TEST_PASSWORD };
  expect((await post("/v1/auth/login", login, "192.0.2.2")).status).toBe(200);
  // 64 MB have room for about 1050 of them.
  await vi.waitFor(() => expect(refused).toBeGreaterThan(100), 10_000);
  expect(refused).toBeLessThan(200);
});
