import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { createServer, get, type IncomingMessage, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, expect, test } from "vitest";
import { serveStatic } from "./static";

const script = `index-${"0a".repeat(16)}.js`;
let folder: string;
let server: Server;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelio-"));
  await mkdir(join(folder, "web"));
  await writeFile(join(folder, "secret.txt"), "secret");
  await writeFile(join(folder, "web/index.html"), "page");
  await writeFile(join(folder, "web", script), "plain");
  await writeFile(join(folder, "web", `${script}.br`), "br");
  await writeFile(join(folder, "web", `${script}.gz`), "gzip");
  await mkdir(join(folder, "web.earlier"));
  await writeFile(join(folder, "web.earlier/part.js"), "earlier part");
  server = createServer((request, response) =>
    serveStatic(join(folder, "web"), request, response),
  ).listen(0, "127.0.0.1");
  await new Promise((resolve) => server.once("listening", resolve));
});

afterAll(async () => {
  server.close();
  server.closeAllConnections();
  await rm(folder, { recursive: true });
});

async function ask(path: string, encodings?: string) {
  const { port } = server.address() as AddressInfo;
  const headers = encodings === undefined ? {} : { "Accept-Encoding": encodings };
  const answer = await new Promise<IncomingMessage>((resolve, reject) =>
    get({ host: "127.0.0.1", port, path, headers }, resolve).on("error", reject),
  );
  return { status: answer.statusCode, headers: answer.headers, body: await text(answer) };
}

test.each([
  ["gzip, deflate, br, zstd", "br"],
  ["gzip, deflate", "gzip"],
  ["br;q=0, gzip;q=0.5", "gzip"],
  ["identity", undefined],
  [undefined, undefined],
])("a browser that accepts %s gets the copy in %s", async (accepted, encoding) => {
  const { headers, body } = await ask(`/${script}`, accepted);
  expect(headers["content-encoding"]).toBe(encoding);
  expect(headers["content-type"]).toBe("text/javascript; charset=utf-8");
  expect(headers["cache-control"]).toContain("immutable");
  expect(headers.vary).toBe("Accept-Encoding");
  expect(body).toBe(encoding ?? "plain");
});

test("any page address gives the first page, which is asked for anew; earlier parts stay, and nothing lies outside", async () => {
  const page = await ask("/chats/1", "br");
  expect(page).toMatchObject({ status: 200, body: "page" });
  expect(page.headers["cache-control"]).toBe("no-cache");
  expect(page.headers["content-security-policy"]).toContain("frame-ancestors 'none'");
  expect(page.headers["referrer-policy"]).toBe("no-referrer");
  expect((await ask("/part.js")).body).toBe("earlier part");
  expect((await ask("/missing.js")).status).toBe(404);
  expect((await ask("/%2e%2e/secret.txt")).status).toBe(404);
});
