import { createHash } from "node:crypto";
import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";

const scriptFolder = "_expo/static/js/web";
const scriptName = /[\w-]+-[0-9a-f]{32}\.js/g;

/**
 * What several later parts of the app share, the bundler puts into a file that the page loads at once. The first
 * screen needs nothing of it. A part that lies in there whole gets a file of its own, with all that it needs; the rest
 * goes to the parts that the first script fetches and that use it.
 */
export async function joinSharedPart(webDir: string): Promise<void> {
  const page = join(webDir, "index.html");
  let html = await readFile(page, "utf8");
  const tag = /<script src="[^"]*\/(__common-[0-9a-f]{32}\.js)" defer><\/script>/.exec(html);
  const first = /\/(index-[0-9a-f]{32}\.js)"/.exec(html)?.[1];
  if (!tag?.[1] || !first) return;

  const read = (name: string) => readFile(join(webDir, scriptFolder, name), "utf8");
  const write = async (name: string, content: string) => {
    const hash = createHash("sha256").update(content).digest("hex").slice(0, 32);
    const fresh = `${name}-${hash}.js`;
    await writeFile(join(webDir, scriptFolder, fresh), content);
    return fresh;
  };
  const replace = async (name: string, content: string) => {
    await rm(join(webDir, scriptFolder, name));
    return write(name.replace(/-[0-9a-f]{32}\.js$/, ""), content);
  };

  const shared = new Map(modulesOf(await read(tag[1])).map((module) => [module.id, module]));
  let firstScript = await read(first);
  for (const { text, needs, list } of modulesOf(firstScript)) {
    // All that the first script needs at once is in it already: this is a part that it fetches.
    const id = needs.find((need) => shared.has(need));
    if (!id) continue;
    const members = [...closure(id, shared)];
    const part = members.map((member) => shared.get(member)?.text).join("");
    for (const member of members) shared.delete(member);
    const path = `/${scriptFolder}/${await write("part", part)}`;
    const listed = JSON.parse(list);
    const withPath = JSON.stringify({ ...listed, paths: { ...listed.paths, [id]: path } });
    firstScript = firstScript.replace(text, () => text.replace(list, withPath));
  }

  const rest = [...shared.values()].map(({ text }) => text).join("");
  for (const name of new Set(firstScript.match(scriptName))) {
    const part = await read(name);
    if (!modulesOf(part).some(({ needs }) => needs.some((id) => shared.has(id)))) continue;
    firstScript = firstScript.replaceAll(name, await replace(name, `${rest}\n${part}`));
  }
  html = html.replace(tag[0], "").replace(first, await replace(first, firstScript));
  await rm(join(webDir, scriptFolder, tag[1]));
  await writeFile(page, html);
}

interface BundledModule {
  readonly id: string;
  readonly text: string;
  /** Modules that it needs, at once or later. */
  readonly needs: readonly string[];
  /** The same, as it stands in the text. */
  readonly list: string;
}

/** The bundler ends each module with its number and the numbers of those that it needs. */
function modulesOf(script: string): BundledModule[] {
  return script.split(/^(?=__d\()/m).flatMap((text) => {
    const end = /\},(\d+),(\[[\d,]*\]|\{.*\})\);\s*(\/\/.*\s*)*$/.exec(text);
    if (!end?.[1] || !end[2]) return [];
    const listed: Record<string, unknown> = JSON.parse(end[2]);
    const needs = Object.values(listed).filter((need) => typeof need === "number");
    return [{ id: end[1], text, needs: needs.map(String), list: end[2] }];
  });
}

/** A module and all that it needs, as far as they are among the given ones. */
function closure(
  id: string,
  modules: ReadonlyMap<string, BundledModule>,
  found = new Set<string>(),
): ReadonlySet<string> {
  const module = modules.get(id);
  if (!module || found.has(id)) return found;
  found.add(id);
  for (const need of module.needs) closure(need, modules, found);
  return found;
}
