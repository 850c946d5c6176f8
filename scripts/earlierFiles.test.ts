import { mkdir, mkdtemp, readdir, rename, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { keepEarlierFiles } from "./earlierFiles";

const DAY_MS = 24 * 3_600_000;

test("a page finds the parts that it was built with until 60 days after they were replaced", async () => {
  const folder = await mkdtemp(join(tmpdir(), "pelio-"));
  const web = join(folder, "web");
  const kept = `${web}.earlier`;
  const build = async (...names: string[]) => {
    const next = join(folder, "next");
    await mkdir(join(next, "js"), { recursive: true });
    for (const name of names) await writeFile(join(next, "js", name), name);
    await keepEarlierFiles(web, next);
    await rm(web, { recursive: true, force: true });
    await rename(next, web);
    return (await readdir(join(kept, "js")).catch(() => [])).sort();
  };
  const setDaysAgo = (path: string, days: number) => {
    const time = new Date(Date.now() - days * DAY_MS);
    return utimes(path, time, time);
  };

  expect(await build("a-1.js", "b-1.js")).toEqual([]);
  await setDaysAgo(join(web, "js/a-1.js"), 90);
  expect(await build("a-2.js", "b-1.js")).toEqual(["a-1.js"]);
  await setDaysAgo(join(kept, "js/a-1.js"), 59);
  expect(await build("a-3.js", "b-1.js")).toEqual(["a-1.js", "a-2.js"]);
  await setDaysAgo(join(kept, "js/a-1.js"), 61);
  expect(await build("a-3.js", "b-2.js")).toEqual(["a-2.js", "b-1.js"]);
  await rm(folder, { recursive: true });
});
