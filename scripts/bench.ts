import { readdirSync } from "node:fs";
import { join } from "node:path";
import type { BenchModule } from "../bench/Measurement";
import { root } from "./command";
import { endWithParent } from "./endWithParent";

const folder = join(root, "bench");

/** Runs the files of bench/, or those whose names hold the given word, one after another. */
async function main(word = ""): Promise<void> {
  const files = readdirSync(folder).filter((name) => name.endsWith(".bench.ts"));
  for (const file of files.filter((name) => name.includes(word)).sort()) {
    const bench: BenchModule = await import(join(folder, file));
    for (const { name, ratio, aim } of await bench.run()) {
      const rounded = ratio.toPrecision(3);
      console.log(`${name}: ${rounded}${aim === undefined ? "" : ` (aim: at most ${aim})`}`);
    }
  }
}

endWithParent();
main(process.argv[2]).catch((error) => {
  console.error(error);
  process.exit(1);
});
