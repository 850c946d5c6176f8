import { readFile, rm } from "node:fs/promises";
import { relative, resolve } from "node:path";
import { buildAndroidScript } from "./androidBuild";
import { check } from "./check";
import { root, runPackage } from "./command";
import { endWithParent } from "./endWithParent";

async function test(): Promise<boolean> {
  if (!(await check())) return false;
  // Before the browsers start: it takes all of the machine.
  await buildAndroidScript();
  const failed = await failedBrowserTests([]);
  if (failed.length === 0) return true;
  // A browser on a busy machine stumbles now and then. With a server and accounts of its own, a fault fails twice.
  console.log(`\nOnce more, from the start: ${failed.join(", ")}`);
  return (await failedBrowserTests(failed)).length === 0;
}

/** Runs them, all or those of some files, and names the files in which one failed. */
async function failedBrowserTests(chosen: readonly string[]): Promise<string[]> {
  const report = resolve(root, `.cache/browser-tests-${process.pid}.json`);
  try {
    const { ok } = await runPackage("vitest/vitest.mjs", [
      "run",
      ...["-c", "vitest.e2e.config.mts"],
      ...["--reporter=default", "--reporter=json", `--outputFile.json=${report}`],
      ...chosen,
    ]);
    if (ok) return [];
    const { testResults } = JSON.parse(await readFile(report, "utf8")) as Report;
    const files = testResults.filter(({ status }) => status !== "passed");
    // An error outside of the tests belongs to no file.
    return files.length > 0 ? files.map(({ name }) => relative(root, name)) : ["e2e/"];
  } finally {
    await rm(report, { force: true });
  }
}

interface Report {
  testResults: { name: string; status: string }[];
}

endWithParent();
void test().then((ok) => process.exit(ok ? 0 : 1));
