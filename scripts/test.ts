import { check } from "./check";
import { runPackage } from "./command";
import { endWithParent } from "./endWithParent";

async function test(): Promise<boolean> {
  if (!(await check())) return false;
  const browser = await runPackage("vitest/vitest.mjs", ["run", "-c", "vitest.e2e.config.mts"]);
  return browser.ok;
}

endWithParent();
test().then((ok) => process.exit(ok ? 0 : 1));
