import type { SharedObject } from "./expoFetch";
import type { NativeFunctions, NativeModule, NativeTypes } from "./nativeSources";
import type { Call, Lend } from "./phoneEngine";

/**
 * Gives a module the functions and classes that its native side has. Those that nobody wrote do nothing. `report`
 * hears of calls that the native side would not understand: packages declare options that only iPhones know.
 */
export function complete(
  module: object,
  { functions, classes, types }: NativeModule,
  SharedObject: SharedObject,
  lend: Lend,
  report: (fault: string) => void,
): void {
  const check = (name: string, given: readonly unknown[], taken: readonly string[] = []) => {
    for (const fault of callFaults(given, taken, types)) report(`${name} ${fault}`);
  };
  const offer = (owner: object, offered: NativeFunctions) => {
    for (const [name, taken] of offered) {
      const call: Call | undefined = Reflect.get(owner, name);
      const checked = lend(function (...given) {
        check(name, given, taken);
        return call?.apply(this, given);
      });
      Reflect.set(owner, name, checked);
    }
  };
  offer(module, functions);
  for (const [name, members] of classes) {
    const Native: SharedObject = Reflect.get(module, name) ?? class extends SharedObject {};
    const methods = [...members].filter(([method]) => method !== "constructor");
    offer(Native, new Map(methods.filter(([method]) => method in Native)));
    offer(Native.prototype, new Map(methods.filter(([method]) => !(method in Native))));
    const construct = (made: SharedObject, given: unknown[], newTarget: SharedObject) => {
      check(name, given, members.get("constructor"));
      return Reflect.construct(made, given, newTarget);
    };
    Reflect.set(module, name, new Proxy(Native, { construct }));
  }
}

/** What a function with parameters of these types refuses of a call, or never reads. */
function callFaults(
  given: readonly unknown[],
  taken: readonly string[],
  types: NativeTypes,
): string[] {
  if (given.length > taken.length) return [`takes ${taken.length} values, not ${given.length}`];
  return taken.flatMap((type, at) => misfits(`value ${at + 1}`, given[at], type, types));
}

/** Packages hand these to each system by themselves. */
const FOR_OTHERS = ["base64", "__packager_asset"];

function misfits(name: string, value: unknown, declared: string, types: NativeTypes): string[] {
  const [kind = "", preset] = declared.split(" = ");
  const type = kind.replace(/\?$/, "");
  if (value === undefined || value === null) {
    const isOptional = type !== kind || (value === undefined && preset !== undefined);
    return isOptional ? [] : [`${name} is missing`];
  }
  const items = /^(?:List|Array)<(.*)>$/.exec(type)?.[1];
  if (items && Array.isArray(value)) {
    return value.flatMap((item) => misfits(name, item, items, types));
  }
  const fields = types.records.get(type);
  if (fields) {
    const options = new Map(Object.entries(value).filter(([, option]) => option !== undefined));
    return [
      ...[...options.keys()]
        .filter((it) => !fields.has(it) && !FOR_OTHERS.includes(it))
        .map((it) => `never reads ${name}.${it}`),
      ...[...fields].flatMap(([it, own]) => misfits(`${name}.${it}`, options.get(it), own, types)),
    ];
  }
  const fits =
    types.enums.get(type)?.includes(String(value)) ??
    typeof value === (KINDS[type] ?? typeof value);
  return fits ? [] : [`${name} is ${JSON.stringify(value)}, which is no ${type}`];
}

/** Of all other types, such as the package's own objects, anything goes. */
const KINDS: Readonly<Record<string, string>> = {
  ...{ Boolean: "boolean", Int: "number", Long: "number", Float: "number", Double: "number" },
  ...{ String: "string", Uri: "string", URI: "string", URL: "string" },
};
