import { buildAndroidScript } from "./androidBuild";
import { check } from "./check";
import { runPackage } from "./command";
import { endWithParent } from "./endWithParent";

async function test(): Promise<boolean> {
  if (!(await check())) return false;
  // Before the browsers start: it takes all of the machine.
  await buildAndroidScript();
  const browser = await runPackage("vitest/vitest.mjs", ["run", "-c", "vitest.e2e.config.mts"]);
  return browser.ok;
}

endWithParent();
test()
  .then((ok) => process.exit(ok ? 0 : 1))
  .catch((error) => {
    console.error(error);
    process.exit(1);
  });
