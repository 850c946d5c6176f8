import { readdirSync, readFileSync } from "node:fs";
import { builtinModules } from "node:module";
import { dirname, join, posix, relative, sep } from "node:path";

/** What a room may import: other rooms, and packages ("any", or the named ones). */
interface Room {
  rooms: readonly string[];
  packages: "any" | readonly string[];
  node: boolean;
}

const rooms: Readonly<Record<string, Room>> = {
  lib: { rooms: [], packages: [], node: false },
  core: { rooms: ["lib"], packages: ["zod", "language-files"], node: false },
  platform: { rooms: ["lib", "core"], packages: "any", node: false },
  mobile: { rooms: ["lib", "core", "platform", "assets"], packages: "any", node: false },
  server: { rooms: ["lib", "core"], packages: "any", node: true },
};

/**
 * The rooms inside a folder, the lowest first, a level a line: a file imports from its own room and from those
 * before it. A new folder gets its place here on the day it is made.
 */
export const orderOfRooms: Readonly<Record<string, readonly string[]>> = {
  core: namesIn(`
    kernel
    social/contacts  social  messages
    messages/history  messages/chats
    api  i18n/tables  i18n  messages/presence
    session/state  messages/pins  session/chat  session/groups  session
    social/workflows  notifications  openim/library  openim
  `),
  mobile: namesIn(`
    i18n
    im/state  im/groups  im
    shell/device  shell/account  chat/media
    ui/page  ui/theme  ui/icons  ui/feedback  ui/lists  ui  ui/gallery
    chat/media/view  chat/assets
    notifications/device  notifications/messages  notifications/push  notifications/relay  notifications/background  notifications
    product/updates  product/folders
    groups/workflow  contacts/kit  groups  groups/members  groups/joining  groups/editing
    chat/composer/emoji  contacts/sharing  contacts
    settings/safety  settings/appearance  settings/preferences  settings/account  settings
    chat/state  chat/voice  chat/composer/media  chat/composer  chat/list  chat/actions  chat/pins  chat/search  chat
    product/chats  product/pages  product  shell
  `),
};

/** Rooms for tests only, outside the order. */
const testRooms = ["core/session/testing"];

/** Tests and what only they use: `name.test.ts`, `nameFixtures.ts`. They may import everything. */
const testFile = /(\.test|Fixtures)(\.tsx?)?$/;

/** Files that a Mac or Windows takes for one: their imports differ in the case of a letter only. */
export function filesAlike(files: readonly string[]): string[] {
  const known = new Map<string, string>();
  return files.flatMap((file) => {
    const name = file.replace(/\.tsx?$/, "");
    const other = known.get(name.toLowerCase());
    known.set(name.toLowerCase(), name);
    return other && other !== name ? [`${other} and ${name} differ in the case of a letter`] : [];
  });
}

/** One line for every import that goes against the table; files outside its rooms may import all. */
export function forbiddenImports(root: string): string[] {
  const alike = [...Object.keys(rooms), "e2e"].flatMap((room) =>
    filesAlike(sourceFiles(join(root, room)).map((file) => relative(root, file))),
  );
  const forbidden = Object.keys(rooms).flatMap((room) =>
    sourceFiles(join(root, room)).flatMap((file) => {
      const name = relative(root, file).split(sep).join("/");
      const source = readFileSync(file, "utf8");
      const forbidden = importsOf(source).flatMap(({ specifier, line }) => {
        const fault = faultOf(name, specifier);
        return fault ? [`${name}:${line} imports "${specifier}": ${fault}`] : [];
      });
      const handedOn = handedOnLines(name, source).map(
        (line) => `${name}:${line} hands on a name: import it from the file that defines it`,
      );
      return [...forbidden, ...handedOn];
    }),
  );
  return [...alike, ...forbidden];
}

/** Why a file may not import something; undefined when it may. `file` is its path from the root. */
export function faultOf(file: string, specifier: string): string | undefined {
  const from = file.split("/")[0] ?? "";
  const allowed = rooms[from];
  if (!allowed || testFile.test(file) || testRooms.includes(dirname(file))) return undefined;
  if (testFile.test(specifier)) return "only tests may import it";

  if (!specifier.startsWith(".")) {
    if (specifier.startsWith("node:") || builtinModules.includes(specifier)) {
      return allowed.node ? undefined : `${from}/ runs without Node`;
    }
    const name = specifier.split("/", specifier.startsWith("@") ? 2 : 1).join("/");
    if (allowed.packages === "any" || allowed.packages.includes(name)) return undefined;
    return `${from}/ may use ${allowed.packages.join(", ") || "no package"} only`;
  }

  const target = posix.resolve("/", dirname(file), specifier).slice(1);
  const to = target.split("/")[0] ?? "";
  if (to === from) return faultOfOrder(from, file, target);
  if (!allowed.rooms.includes(to)) {
    return `${from}/ may import ${allowed.rooms.map((room) => `${room}/`).join(", ") || "no other folder"} only`;
  }
  return undefined;
}

const ORDER = "the order of rooms (scripts/checkImports.ts)";

/** Both paths lie in the same top folder; undefined when the import keeps the order of its rooms. */
function faultOfOrder(top: string, file: string, target: string): string | undefined {
  const order = orderOfRooms[top];
  if (!order) return undefined;
  const from = dirname(file).slice(top.length + 1);
  const to = dirname(target).slice(top.length + 1);
  if (testRooms.includes(`${top}/${to}`)) return "only tests may import it";
  for (const room of [from, to]) {
    if (!order.includes(room)) return `${top}/${room} has no place in ${ORDER}`;
  }
  return order.indexOf(to) > order.indexOf(from)
    ? `${top}/${to} comes later than ${top}/${from} in ${ORDER}`
    : undefined;
}

/** The entry of a part that the app loads later: it says what that part brings. */
const partEntries = ["mobile/shell/accountEntry.ts"];

/** Lines that hand on what another file defines: an import names the file where a name lives. */
export function handedOnLines(file: string, source: string): number[] {
  if (partEntries.includes(file)) return [];
  return [...source.matchAll(/^export (?:type )?(?:\*|\{)/gm)].map(
    (match) => source.slice(0, match.index).split("\n").length,
  );
}

function namesIn(plan: string): string[] {
  return plan.trim().split(/\s+/);
}

const importPattern =
  /^\s*(?:import|export)\b(?:[^"'`;]*?\bfrom)?\s*["']([^"']+)["']|\b(?:import|require)\s*\(\s*["']([^"']+)["']/gm;

export function importsOf(source: string): { specifier: string; line: number }[] {
  return [...source.matchAll(importPattern)].map((match) => ({
    specifier: match[1] ?? match[2] ?? "",
    line: source.slice(0, match.index + match[0].length).split("\n").length,
  }));
}

function sourceFiles(folder: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && /\.tsx?$/.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name));
}
