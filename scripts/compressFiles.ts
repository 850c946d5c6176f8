import { readdir, readFile, writeFile } from "node:fs/promises";
import { extname, join } from "node:path";
import { promisify } from "node:util";
import { brotliCompress, constants, gzip } from "node:zlib";

const texts = [".css", ".html", ".js", ".json", ".svg"];

/** Puts a smaller copy beside each text of a built page, for browsers that take one. */
export async function compressFiles(folder: string): Promise<void> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries.filter((entry) => entry.isFile() && texts.includes(extname(entry.name)));
  await Promise.all(
    files.map(async (entry) => {
      const path = join(entry.parentPath, entry.name);
      const bytes = await readFile(path);
      await Promise.all([
        writeFile(`${path}.br`, await brotli(bytes, { params: brotliSettings })),
        writeFile(`${path}.gz`, await promisify(gzip)(bytes)),
      ]);
    }),
  );
}

const brotli = promisify(brotliCompress);
// The best quality takes twenty times as long for a tenth less.
const brotliSettings = { [constants.BROTLI_PARAM_QUALITY]: 9 };
