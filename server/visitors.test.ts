/*
 * Asks a running server over HTTP and WebSocket which origins and host names it answers, and calls
 * sourceOf directly with made-up requests. The server and its temporary directory are shared, so
 * the two helpers work only once beforeAll is done.
 */
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { type IncomingMessage, request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import WebSocket from "ws";
import { type RunningServer, startServer } from "./listen";
import { sourceOf } from "./visitors";

let dataDir: string;
let server: RunningServer;

beforeAll(async () => {
  dataDir = await mkdtemp(join(tmpdir(), "pelio-"));
  const allowedHosts = ["chat.example.org"];
  server = await startServer({
    port: 0,
    host: "localhost",
    dataDir,
    webDir: dataDir,
    allowedHosts,
  });
});
afterAll(async () => {
  // Closes first, so that the directory is not removed from under a running server.
  await server.close();
  await rm(dataDir, { recursive: true });
});

async function statusOf(headers: Record<string, string>): Promise<number | undefined> {
  const [answer] = await once(
    request(`${server.origin}/v1/instance`, { headers }).end(),
    "response",
  );
  // Discards the body, which would otherwise stay unread and hold on to the connection.
  answer.resume();
  return answer.statusCode;
}

async function opensSocket(origin: string | undefined): Promise<boolean> {
  const socket = new WebSocket(`${server.origin.replace("http", "ws")}/im`, { origin });
  // On an error once() rejects as well, but that passes through more promise steps, so the false
  // arrives first and wins the race.
  const isOpen = await Promise.race([
    once(socket, "open").then(() => true),
    new Promise<boolean>((resolve) => socket.on("error", () => resolve(false))),
  ]);
  socket.terminate();
  return isOpen;
}

test("on this machine only its own pages are answered, and those of named hosts", async () => {
  const cases: [origin: string | undefined, isWelcome: boolean][] = [
    [undefined, true],
    ["http://localhost:8081", true],
    ["http://127.0.0.1:4600", true],
    ["https://chat.example.org", true],
    ["https://evil.example", false],
    ["http://localhost.evil.example", false],
    ["null", false],
  ];
  for (const [origin, isWelcome] of cases) {
    // The origin stands on both sides so that a failure shows which case it was.
    expect([origin, await statusOf(origin ? { origin } : {})]).toEqual([
      origin,
      isWelcome ? 200 : 403,
    ]);
    expect([origin, await opensSocket(origin)]).toEqual([origin, isWelcome]);
  }
  // A site whose name leads here.
  expect(await statusOf({ host: "evil.example" })).toBe(403);
  expect(await statusOf({ host: "chat.example.org" })).toBe(200);
});

test("only a proxy that is named tells who asks", () => {
  // Builds only what sourceOf reads, hence the cast.
  const asked = (remoteAddress: string, told = "1.2.3.4, 5.6.7.8") => {
    const headers = { "x-forwarded-for": told, "x-forwarded-proto": "https" };
    return { headers, socket: { remoteAddress } } as unknown as IncomingMessage;
  };
  const proxies = ["127.0.0.1"];
  // The ::ffff: prefix is dropped before the proxy is looked up, and the last of the two entries
  // is taken.
  expect(sourceOf(asked("::ffff:127.0.0.1"), { proxies })).toEqual({
    address: "5.6.7.8",
    isEncrypted: true,
  });
  for (const [told, address] of [
    ["2001:db8::1", "2001:db8::1"],
    ["1.2.3.4, \x9b2Jnobody", "127.0.0.1"],
  ]) {
    // An entry that is no IP address gives way to the proxy's own.
    expect(sourceOf(asked("127.0.0.1", told), { proxies }).address).toBe(address);
  }
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  const settings = { proxies };
  for (const address of ["9.9.9.9", "8.8.8.8"]) {
    expect(sourceOf(asked(address), settings)).toEqual({ address, isEncrypted: false });
  }
  // The keeper may have forgotten to name it.
  expect(logged.mock.calls).toEqual([[expect.stringContaining("9.9.9.9")]]);
  logged.mockRestore();
});
