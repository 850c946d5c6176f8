import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate as turn } from "node:timers/promises";
import Sqlite from "libsql";
import { expect, test, vi } from "vitest";
import { Hub } from "./Hub";

test("the changes of one turn are saved together, and each is answered after that", async () => {
  const dataDir = await mkdtemp(join(tmpdir(), "pelio-"));
  const hub = new Hub({ dataDir });
  const told: string[] = [];
  const block = (name: string, fails = false) =>
    hub.change(
      () => {
        hub.store.put("block", name, "", { createTime: 1 });
        if (fails) throw new Error("no");
        return name;
      },
      (value) => told.push(value),
      (error) => told.push(`${name}: ${(error as Error).message}`),
    );
  const blocks = () => [...hub.tables.block.firsts()];
  block("a");
  block("b", true);
  block("c");
  expect(told).toEqual([]);
  await turn();
  expect(told).toEqual(["a", "b: no", "c"]);
  expect(blocks()).toEqual(["a", "c"]);

  // The keeper's own tool writes to the file.
  const other = new Sqlite(join(dataDir, "accounts-and-messages.sqlite"));
  other.exec("BEGIN IMMEDIATE");
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  block("d");
  expect(told.pop()).toContain("locked");
  expect(blocks()).toEqual(["a", "c"]);
  other.exec("COMMIT");
  block("e");
  await turn();
  expect(blocks()).toEqual(["a", "c", "e"]);
  logged.mockRestore();
  hub.close();
  await rm(dataDir, { recursive: true });
});
