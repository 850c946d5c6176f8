import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "../../scripts/command";

/** By name the Kotlin types of what each takes. */
export type NativeFunctions = ReadonlyMap<string, readonly string[]>;

export interface NativeModule {
  readonly functions: NativeFunctions;
  /** What makes one is called "constructor". */
  readonly classes: ReadonlyMap<string, NativeFunctions>;
  readonly types: NativeTypes;
}

/** By name the types of a record's fields, and the values of an enum. */
export interface NativeTypes {
  readonly records: ReadonlyMap<string, ReadonlyMap<string, string>>;
  readonly enums: ReadonlyMap<string, readonly string[]>;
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
    const sources = readdirSync(folder, { recursive: true, encoding: "utf8" })
      .filter((file) => file.endsWith(".kt"))
      .map((file) => plain(readFileSync(join(folder, file), "utf8")));
    const types = typesOf(sources.join("\n"));
    for (const source of sources) {
      const [, name = "", constant] =
        /ModuleDefinition \{\s+Name\((?:"(\w+)"|(\w+))\)/.exec(source) ?? [];
      const named = new RegExp(`val ${constant} = "(\\w+)"`).exec(source)?.[1];
      if (!name && !named) continue;
      const classes = new Map<string, NativeFunctions>();
      const rest = source.replaceAll(CLASS, (_, given: string, type: string, body: string) => {
        classes.set(given ?? type, functionsOf(body, source, type));
        return "";
      });
      modules.set(named ?? name, { functions: functionsOf(rest, source), classes, types });
    }
  }
  return modules;
}

/** Without comments, and with constructors written as functions are. */
const plain = (source: string) =>
  source
    .replaceAll(/(?<=^|\s)(?:\/\*[\s\S]*?\*\/|\/\/.*)/gm, "")
    .replaceAll("Constructor {", 'Function("constructor") {');

const CLASS = /\bClass\((?:"(\w+)", )?(\w+)::class\) (\{[\s\S]*?\n {4}\})/g;
/** Named, and then either the method that it is or what it takes. */
const FUNCTION =
  /Function(?:<.*>)?\("(\w+)"(?:, (?:this@\w+)?::(\w+)\)|\)(?: Coroutine)? \{(?:([^(){}=]*?)->)?)/g;

/** Those of a class get one of the class as well, which nobody hands them. */
function functionsOf(body: string, source: string, ownClass?: string): NativeFunctions {
  const functions = [...body.matchAll(FUNCTION)].map(([, name = "", method, taken = ""]) => {
    const declared = new RegExp(`fun ${method}\\(([^)]*)\\)`).exec(source)?.[1];
    // At the commas outside of brackets.
    const types = (declared ?? taken)
      .split(/,(?![^<]*>)/)
      .map((it) => it.replace(/^.*?:/s, "").trim());
    return [name, types.filter((type) => !["", "Promise", ownClass].includes(type))] as const;
  });
  return new Map(functions);
}

function typesOf(source: string): NativeTypes {
  const records = new Map<string, ReadonlyMap<string, string>>();
  const enums = new Map<string, readonly string[]>();
  for (const [text, isEnum, name = ""] of source.matchAll(
    /\b(enum )?class (\w+)[\s\S]*?(?=\b(?:enum )?class |$)/g,
  )) {
    if (isEnum) {
      const values = /\{([^;}]*)/.exec(text)?.[1] ?? "";
      const value = /(\w+)(?:\("?([^")]*)"?\))?/g;
      enums.set(
        name,
        [...values.matchAll(value)].map(([, own = "", given]) => given ?? own),
      );
    } else {
      const field =
        /@Field(?:\([^)]*\))?\s+(?:@\w+(?:\([^)]*\))?\s+)*(?:override )?va[lr] (\w+): (.*?),?$/gm;
      const fields = [...text.matchAll(field)].map(
        ([, own = "", type = ""]) => [own, type] as const,
      );
      if (fields.length > 0) records.set(name, new Map(fields));
    }
  }
  return { records, enums };
}
