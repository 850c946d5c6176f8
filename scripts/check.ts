import { forbiddenImports } from "./checkImports";
import { type CommandResult, root, runPackage } from "./command";
import { endWithParent } from "./endWithParent";

/** Types, lint, import directions and the fast tests, side by side; true when all pass. */
export async function check(): Promise<boolean> {
  const quiet = { quiet: true };
  const steps: Record<string, Promise<CommandResult>> = {
    "Types (phone)": runPackage("typescript/bin/tsc", ["-p", "."], quiet),
    "Types (web)": runPackage("typescript/bin/tsc", ["-p", "tsconfig.web.json"], quiet),
    Lint: runPackage("@biomejs/biome/bin/biome", ["check", "--error-on-warnings"], quiet),
    Imports: Promise.resolve(forbiddenImports(root)).then((faults) => ({
      ok: faults.length === 0,
      output: faults.join("\n"),
    })),
    "Fast tests": runPackage("vitest/vitest.mjs", ["run"], quiet),
  };
  let ok = true;
  for (const [name, step] of Object.entries(steps)) {
    const result = await step;
    console.log(`${result.ok ? "✓" : "✗"} ${name}`);
    if (!result.ok) console.log(result.output);
    ok &&= result.ok;
  }
  return ok;
}

if (process.argv[1] === __filename) {
  endWithParent();
  void check().then((ok) => process.exit(ok ? 0 : 1));
}
