import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { parseAst } from "vitest/node";
import { WOBO_TITLES } from "../messages/stickerTitles";
import { clientTexts } from "./clientTexts";
import { clientErrorTexts, knownMessageTexts } from "./failureTables";
import { localize } from "./localize";
import { systemEventTexts } from "./messageTexts";

type Node = Readonly<Record<string, unknown>>;

const chinese = /\p{Script=Han}/u;
const pairFunctions = new Set(["choose", "bilingual", "localize"]);

const pairs = new Map<string, string>();
const loneTexts = new Map<string, string>();

/** Collects the texts of one source file: English ones of pairs, and Chinese ones that stand alone. */
function collect(node: unknown, file: string): void {
  if (Array.isArray(node)) {
    for (const [at, part] of node.entries()) {
      const english = isChinese(part) ? node[at + 1] : undefined;
      if (isEnglish(english)) pairs.set(english.value, file);
      else collect(part, file);
    }
    return;
  }
  if (!isNode(node)) return;
  if (node["type"] === "NewExpression") return;
  const pair = pairOf(node);
  if (pair) {
    for (const text of textsIn(pair)) pairs.set(text, file);
    return;
  }
  for (const text of ownText(node)) if (chinese.test(text)) loneTexts.set(text, file);
  for (const part of Object.values(node)) collect(part, file);
}

/** Texts side by side, as in `["图片", "Photo"]`, are a pair too. */
function isChinese(node: unknown): boolean {
  return isNode(node) && ownText(node).some((text) => chinese.test(text));
}

function isEnglish(node: unknown): node is { readonly value: string } {
  return isNode(node) && ownText(node).some((text) => / |^[A-Z]/.test(text) && !chinese.test(text));
}

function isNode(value: unknown): value is Node {
  return typeof value === "object" && value !== null;
}

/** The English side of a call such as `choose("图片", "Photo")` or of a record with `zh` and `en`. */
function pairOf(node: Node): unknown {
  if (node["type"] === "CallExpression") {
    const callee = node["callee"] as Node;
    const name = (callee["property"] as Node | undefined)?.["name"] ?? callee["name"];
    return pairFunctions.has(String(name)) ? (node["arguments"] as unknown[])[1] : undefined;
  }
  if (node["type"] !== "ObjectExpression") return undefined;
  const partOf = (name: string) =>
    (node["properties"] as Node[]).find(
      (of) => (of["key"] as Node | undefined)?.["name"] === name,
    )?.["value"];
  return partOf("zh") && partOf("en");
}

function textsIn(node: unknown): string[] {
  if (Array.isArray(node)) return node.flatMap(textsIn);
  if (!isNode(node)) return [];
  if (node["type"] === "ConditionalExpression") {
    return [node["consequent"], node["alternate"]].flatMap(textsIn);
  }
  return ownText(node);
}

function ownText(node: Node): string[] {
  if (node["type"] === "Literal" && typeof node["value"] === "string") return [node["value"]];
  if (node["type"] === "JSXText") return [String(node["value"]).trim()];
  if (node["type"] === "TemplateLiteral") return [filledTemplate(node)];
  return [];
}

/** A template as it reads with a number in each of its places. */
function filledTemplate(node: Node): string {
  return (node["quasis"] as { value: { cooked: string } }[]).map((of) => of.value.cooked).join("5");
}

const root = join(import.meta.dirname, "../..");
// The adapter's and the journals' texts are failures, the gallery's are samples; no user reads them as they stand.
// Android shows the channels of notifications by their Chinese names in every language.
const unread =
  /\.test\.|ixtures|(ournal|messageChannels)\.ts$|^core\/i18n|^mobile\/(im|ui\/gallery)\//;
for (const room of ["core", "mobile"]) {
  for (const name of readdirSync(join(root, room), { recursive: true, encoding: "utf8" })) {
    const file = `${room}/${name}`;
    if (!/\.tsx?$/.test(file) || unread.test(file)) continue;
    const source = readFileSync(join(root, file), "utf8");
    if (chinese.test(source)) collect(parseAst(source, { lang: "tsx" }), file);
  }
}

it("every English text on a screen has its translations", () => {
  const untranslated = new Set(["Pelio Chat", ...Object.values(WOBO_TITLES).map(({ en }) => en)]);
  const tables = [clientTexts, clientErrorTexts, knownMessageTexts];
  const shown = [
    ...pairs,
    ...Object.values(systemEventTexts).map((english) => [english, "a system message"] as const),
    ...tables.flatMap((table) => [...table].map(([from, english]) => [english, from] as const)),
  ];
  const lost = shown.filter(
    ([english]) => !untranslated.has(english) && localize("", english, "zh-TW") === english,
  );
  expect(lost).toEqual([]);
});

it("every Chinese text that screens pass alone has its English", () => {
  // Those of `core/` are failures, but for the names of what one can choose in `appearance.ts`.
  const lost = [...loneTexts].filter(
    ([text, file]) =>
      /^mobile|appearance/.test(file) && !clientTexts.has(text) && !knownMessageTexts.has(text),
  );
  expect(lost).toEqual([]);
});
