import { createHash } from "node:crypto";
import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";

const scriptFolder = "_expo/static/js/web";
const scriptName = /[\w-]+-[0-9a-f]{32}\.js/g;

/**
 * What several later parts of the app share, the bundler puts into a file that the page loads at once. The first
 * screen needs nothing of it: it goes to the parts that the first script fetches and that use it.
 */
export async function joinSharedPart(webDir: string): Promise<void> {
  const page = join(webDir, "index.html");
  let html = await readFile(page, "utf8");
  const tag = /<script src="[^"]*\/(__common-[0-9a-f]{32}\.js)" defer><\/script>/.exec(html);
  const first = /\/(index-[0-9a-f]{32}\.js)"/.exec(html)?.[1];
  if (!tag?.[1] || !first) return;

  const read = (name: string) => readFile(join(webDir, scriptFolder, name), "utf8");
  const replace = async (name: string, content: string) => {
    const hash = createHash("sha256").update(content).digest("hex").slice(0, 32);
    const fresh = name.replace(/-[0-9a-f]{32}\.js$/, `-${hash}.js`);
    await rm(join(webDir, scriptFolder, name));
    await writeFile(join(webDir, scriptFolder, fresh), content);
    return fresh;
  };

  const shared = await read(tag[1]);
  const isShared = new Set(modulesOf(shared).map(({ id }) => id));
  let firstScript = await read(first);
  for (const name of new Set(firstScript.match(scriptName))) {
    const part = await read(name);
    if (!modulesOf(part).some(({ needs }) => needs.some((id) => isShared.has(id)))) continue;
    firstScript = firstScript.replaceAll(name, await replace(name, `${shared}\n${part}`));
  }
  html = html.replace(tag[0], "").replace(first, await replace(first, firstScript));
  await rm(join(webDir, scriptFolder, tag[1]));
  await writeFile(page, html);
}

/** The bundler ends each module with its number and the numbers of those that it needs. */
function modulesOf(script: string): { id: string; needs: string[] }[] {
  return [...script.matchAll(/\},(\d+),\[([\d,]*)\]\);/g)].map(([, id = "", needs = ""]) => ({
    id,
    needs: needs.split(","),
  }));
}
