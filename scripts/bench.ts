import { readdirSync } from "node:fs";
import { join } from "node:path";
import type { BenchModule } from "../bench/Measurement";
import { root, runPackage } from "./command";
import { endWithParent } from "./endWithParent";

const folder = join(root, "bench");

/**
 * Runs the files of bench/, or those whose names hold the given word, one after another. Each has a
 * process of its own: what one leaves in memory would slow down the next.
 */
async function main(word = ""): Promise<boolean> {
  const files = readdirSync(folder).filter((name) => name.endsWith(".bench.ts"));
  if (files.includes(word)) {
    return measure(word);
  }
  let ok = true;
  for (const file of files.filter((name) => name.includes(word)).sort()) {
    const result = await runPackage("tsx/dist/cli.mjs", [__filename, file]);
    ok &&= result.ok;
  }
  return ok;
}

/** False when something that can be measured exactly misses its aim. */
async function measure(file: string): Promise<boolean> {
  let ok = true;
  const bench: BenchModule = await import(join(folder, file));
  for (const { name, ratio, aim, isExact } of await bench.run()) {
    const rounded = ratio.toPrecision(3);
    console.log(`${name}: ${rounded}${aim === undefined ? "" : ` (aim: at most ${aim})`}`);
    if (isExact && aim !== undefined && ratio > aim) ok = false;
  }
  return ok;
}

endWithParent();
main(process.argv[2])
  .then((ok) => process.exit(ok ? 0 : 1))
  .catch((error) => {
    console.error(error);
    process.exit(1);
  });
