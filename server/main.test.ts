import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm, stat, symlink, writeFile } from "node:fs/promises";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelio-"));
});
afterEach(() => rm(folder, { recursive: true }));

/** What the server prints until it runs and was visited, or has given up, without the times. */
async function start(
  settings: Record<string, string>,
  visit = async (_origin: string, _server: ChildProcessWithoutNullStreams) => {},
): Promise<string[]> {
  // `npm start` has the commands that build the web app in the same process.
  const imports = ["--import", "tsx", "--import", "./scripts/command.ts"];
  const server = spawn(process.execPath, [...imports, "server/main.ts"], {
    env: { ...process.env, HOST: "127.0.0.1", PORT: "0", ...settings },
  });
  let text = "";
  await new Promise<void>((resolve) => {
    const take = (part: Buffer) => {
      text += part;
      const [, origin] = / runs at (\S+)\n/.exec(text) ?? [];
      if (!origin) return;
      // Where bash is npm's shell, Ctrl+C comes from the terminal and from npm.
      const stop = () => server.kill("SIGINT");
      void visit(origin, server).finally(() => {
        for (let pause = 0; pause < 30; pause += 1) setTimeout(stop, pause);
      });
    };
    server.stdout.on("data", take);
    server.stderr.on("data", take);
    server.on("close", resolve);
  });
  const lines = text.trimEnd().split("\n");
  for (const line of lines) expect(line).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ /);
  return lines.map((line) => line.slice(21));
}

test("the start says which data it found, and where phones find the server", async () => {
  const DATA_DIR = join(folder, "data");
  const anew = `No data in ${DATA_DIR} yet: beginning anew`;
  expect(await start({ DATA_DIR })).toEqual([anew, expect.stringContaining("http://127.0.0.1:")]);
  const [found, address] = await start({ DATA_DIR, HOST: "0.0.0.0" });
  expect(found).toBe(`0 accounts in ${DATA_DIR}`);
  expect(address).toMatch(/ runs at http:\/\/(?!0\.0\.0\.0)/);
});

// Windows has no signals: it ends a program at once.
test.skipIf(process.platform === "win32").each(["SIGTERM", "SIGHUP"] as const)(
  "a server that is stopped by %s puts its data away",
  async (signal) => {
    const DATA_DIR = join(folder, "data");
    await start({ DATA_DIR }, async (_, server) => void server.kill(signal));
    // One file holds everything then.
    expect((await stat(join(DATA_DIR, "accounts-and-messages.sqlite-wal"))).size).toBe(0);
  },
);

test("a host is known however its address was typed", async () => {
  const ALLOWED_HOSTS = "https://Chat.example.org/, office.example:8443 büro.example";
  const hosts = ["chat.example.org", "office.example", "xn--bro-hoa.example", "example.org"];
  const statuses: (number | undefined)[] = [];
  await start({ DATA_DIR: join(folder, "data"), ALLOWED_HOSTS }, async (origin) => {
    for (const host of hosts) {
      const asked = request(`${origin}/v1/instance`, { headers: { host } }).end();
      const [answer] = await once(asked, "response");
      answer.resume();
      statuses.push(answer.statusCode);
    }
  });
  expect(statuses).toEqual([200, 200, 200, 403]);
});

test("it goes on when nobody takes its lines any more", async () => {
  const statuses: number[] = [];
  const settings = { DATA_DIR: join(folder, "data"), TRUSTED_PROXY: "" };
  await start(settings, async (origin, { stdout, stderr }) => {
    stdout.destroy();
    stderr.destroy();
    // The first makes it tell of a proxy that it doesn't know.
    const headers = { "x-forwarded-for": "192.0.2.1" };
    const ask = () => fetch(`${origin}/v1/instance`, { headers }).then(({ status }) => status);
    statuses.push(await ask().catch(() => 0), await ask().catch(() => 0));
  });
  expect(statuses).toEqual([200, 200]);
});

test("what keeps it from starting is one line without a stack", async () => {
  const file = join(folder, "file");
  await writeFile(file, "");
  await writeFile(join(folder, "signing.key"), "key");
  const link = join(folder, "link");
  // Windows lets everybody make a link of this kind.
  await symlink(join(folder, "disk"), link, "junction");
  const cases: [settings: Record<string, string>, line: string][] = [
    [{ DATA_DIR: file }, "DATA_DIR must be a folder"],
    [{ DATA_DIR: join(link, "data") }, "Is its disk connected?"],
    [{ DATA_DIR: folder }, "is missing or empty, but"],
    [{ DATA_DIR: join(folder, "new"), HOST: "192.0.2.99" }, 'not "192.0.2.99"'],
  ];
  const printed = await Promise.all(cases.map(([settings]) => start(settings)));
  expect(printed).toEqual(cases.map(([, line]) => [expect.stringContaining(line)]));
});
