import { spawn } from "node:child_process";
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelio-"));
});
afterEach(() => rm(folder, { recursive: true }));

/** What the server prints until it runs or has given up, without the times. */
async function start(settings: Record<string, string>): Promise<string[]> {
  const server = spawn(process.execPath, ["--import", "tsx", "server/main.ts"], {
    env: { ...process.env, HOST: "127.0.0.1", PORT: "0", ...settings },
  });
  let text = "";
  await new Promise<void>((resolve) => {
    const take = (part: Buffer) => {
      text += part;
      if (text.includes(" runs at ")) server.kill();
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

test("what keeps it from starting is one line without a stack", async () => {
  const file = join(folder, "file");
  await writeFile(file, "");
  await writeFile(join(folder, "signing.key"), "key");
  const cases: [settings: Record<string, string>, line: string][] = [
    [{ DATA_DIR: file }, "DATA_DIR must be a folder"],
    [{ DATA_DIR: folder }, "is missing or empty, but"],
    [{ DATA_DIR: join(folder, "new"), HOST: "192.0.2.99" }, 'not "192.0.2.99"'],
  ];
  for (const [settings, line] of cases) {
    expect(await start(settings)).toEqual([expect.stringContaining(line)]);
  }
});
