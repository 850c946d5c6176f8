import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "../../scripts/command";

export interface NativeModule {
  readonly functions: readonly string[];
  readonly classes: readonly string[];
}

/** Every native module that a package of the app brings, as its Kotlin source defines it. */
export function nativeModules(): Map<string, NativeModule> {
  const packages = readdirSync(join(root, "node_modules")).filter((name) =>
    name.startsWith("expo"),
  );
  const folders = packages.map((name) => join(root, "node_modules", name, "android/src/main"));
  const modules = new Map<string, NativeModule>();
  for (const folder of [...folders, join(root, "platform")]) {
    if (!existsSync(folder)) continue;
    for (const file of readdirSync(folder, { recursive: true, encoding: "utf8" })) {
      if (!file.endsWith(".kt")) continue;
      const source = readFileSync(join(folder, file), "utf8");
      const [, name = "", constant] =
        /ModuleDefinition \{\s+Name\((?:"(\w+)"|(\w+))\)/.exec(source) ?? [];
      const named = new RegExp(`val ${constant} = "(\\w+)"`).exec(source)?.[1];
      if (!name && !named) continue;
      const all = (pattern: RegExp) => [...source.matchAll(pattern)].map(([, it = ""]) => it);
      modules.set(named ?? name, {
        functions: all(/Function(?:<.*>)?\("(\w+)"/g),
        classes: [...all(/\bClass\("(\w+)"/g), ...all(/\bClass\((\w+)::class/g)],
      });
    }
  }
  return modules;
}
