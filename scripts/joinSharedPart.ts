import { createHash } from "node:crypto";
import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";

const scriptFolder = "_expo/static/js/web";
const scriptName = /[\w-]+-[0-9a-f]{32}\.js/g;
/** Fetched before every other part (`mobile/shell/accountPart.ts`). */
const earliestPart = /^accountEntry-/;

/**
 * What several later parts of the app share, the bundler puts into a file that the page loads at once. The first
 * screen needs nothing of it: the earliest part takes what it needs, and the part after it the rest.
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

  const shared = new Map(modulesOf(await read(tag[1])).map((module) => [module.id, module]));
  let firstScript = await read(first);
  const parts = [...new Set(firstScript.match(scriptName))];
  const isEarliest = (name: string) => earliestPart.test(name);
  for (const name of [...parts.filter(isEarliest), ...parts.filter((part) => !isEarliest(part))]) {
    const part = await read(name);
    const needed = modulesOf(part).flatMap(({ needs }) => needs.filter((id) => shared.has(id)));
    if (needed.length === 0) continue;
    const taken = isEarliest(name) ? withNeeds(needed, shared) : [...shared.keys()];
    const texts = taken.map((id) => shared.get(id)?.text ?? "");
    for (const id of taken) shared.delete(id);
    const joined = await replace(name, `${texts.join("")}\n${part}`);
    firstScript = firstScript.replaceAll(name, joined);
  }
  if (shared.size > 0) throw new Error("Nobody fetches what later parts share.");
  html = html.replace(tag[0], "").replace(first, await replace(first, firstScript));
  await rm(join(webDir, scriptFolder, tag[1]));
  await writeFile(page, html);
}

interface BundledModule {
  readonly id: string;
  readonly text: string;
  readonly needs: readonly string[];
}

/** The bundler ends each module with its number and the numbers of those that it needs. */
function modulesOf(script: string): BundledModule[] {
  return script.split(/^(?=__d\()/m).flatMap((text) => {
    const [, id, list] = /\},(\d+),(\[[\d,]*\]|\{.*\})\);\s*(?:\/\/.*\s*)*$/.exec(text) ?? [];
    if (!id || !list) return [];
    const needs = Object.values(JSON.parse(list)).filter((need) => typeof need === "number");
    return [{ id, text, needs: needs.map(String) }];
  });
}

/** The given modules and all that they need, as far as they are among these. */
function withNeeds(ids: readonly string[], modules: ReadonlyMap<string, BundledModule>): string[] {
  // A set that grows is walked to its new end.
  const found = new Set(ids);
  for (const id of found) {
    for (const need of modules.get(id)?.needs ?? []) if (modules.has(need)) found.add(need);
  }
  return [...found];
}
