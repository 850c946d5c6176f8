import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { root, runPackage } from "./command";

test.each([
  {
    rule: "effects.grit",
    refuses: "an effect that returns whatever its call gives",
    refused: [
      "useEffect(() => tellMonth(month), [month]);",
      "useLayoutEffect(() => void tellMonth(month));",
      "React.useEffect(() => (isOpen ? follow() : undefined), [isOpen]);",
    ],
    allowed: [
      "useEffect(() => { tellMonth(month); }, [month]);",
      "useEffect(() => () => stop(), []);",
      "useEffect(() => keyboard.subscribe(tellMonth), []);",
      "useMemo(() => tellMonth(month), [month]);",
    ],
  },
  {
    rule: "phoneEngine.grit",
    refuses: "what the engine of a phone lacks",
    refused: [
      "names.toSorted();",
      "names?.toReversed();",
      "Object.groupBy(names, first);",
      "Array.fromAsync(names);",
      "rows.values().map(title);",
      "/[a&&b]/v.test(name);",
      "/(?<=a)b/.test(name);",
      "new Intl.ListFormat(language);",
    ],
    allowed: [
      "[...names].sort();",
      "Object.values(rows).map(title);",
      "groups.groupBy(first);",
      "/v/u.test(name);",
      "new Intl.DateTimeFormat(language);",
    ],
  },
  {
    rule: "nodePromises.grit",
    refuses: "a file that nobody waits for",
    refused: ['writeFile(path, "");', "() => { rename(path, name); };"],
    allowed: ['await writeFile(path, "");', "void rm(path);", "mkdirSync(path);"],
  },
  {
    rule: "subscriptions.grit",
    refuses: "a listener that nobody can take away",
    refused: [
      "appState.subscribe(follow);",
      "() => { this.#session.subscribe(follow); };",
      'keyboard.addListener("show", follow);',
      'signal.addEventListener("abort", stop, { once: true });',
    ],
    allowed: [
      'signal.addEventListener("abort", leave);',
      'signal.removeEventListener("abort", leave);',
      "const unsubscribe = appState.subscribe(follow);",
      "removers.push(appState.subscribe(follow));",
      "useEffect(() => appState.subscribe(follow), []);",
      "void drafts.subscribe(follow);",
    ],
  },
  {
    rule: "texts.grit",
    refuses: "a text beside others",
    refused: [
      "<Text>@{name}</Text>;",
      '<Text style={small}>{time}{loading ? "…" : ""}</Text>;',
      "<Animated.Text>{name}<Text>{time}</Text></Animated.Text>;",
    ],
    allowed: [
      '<Text>{"@" + name}</Text>;',
      "<Text>Words in one piece</Text>;",
      "<Text><Text>{name}</Text>{isSeen ? <Tick /> : null}</Text>;",
      "<View>{name}{time}</View>;",
    ],
  },
])("the lint step refuses $refuses", async ({ rule, refused, allowed }) => {
  const folder = mkdtempSync(join(tmpdir(), "lint-"));
  try {
    const plugins = [join(root, "scripts", rule)];
    writeFileSync(join(folder, "biome.json"), JSON.stringify({ plugins }));
    writeFileSync(join(folder, "sample.tsx"), [...refused, ...allowed].join("\n"));
    const { output } = await runPackage(
      "@biomejs/biome/bin/biome",
      ["lint", "--reporter=github", `--config-path=${folder}`, folder],
      { quiet: true },
    );
    const lines = [...output.matchAll(/title=plugin,.*?line=(\d+)/g)].map((match) => match[1]);
    expect(lines).toEqual(refused.map((_, index) => String(index + 1)));
  } finally {
    rmSync(folder, { recursive: true });
  }
});
