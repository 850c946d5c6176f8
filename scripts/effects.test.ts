import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { root, runPackage } from "./command";

test("the lint step refuses an effect that returns whatever its call gives", async () => {
  const refused = [
    "useEffect(() => tellMonth(month), [month]);",
    "useLayoutEffect(() => void tellMonth(month));",
    "React.useEffect(() => (isOpen ? follow() : undefined), [isOpen]);",
  ];
  const allowed = [
    "useEffect(() => { tellMonth(month); }, [month]);",
    "useEffect(() => () => stop(), []);",
    "useEffect(() => keyboard.subscribe(tellMonth), []);",
    "useMemo(() => tellMonth(month), [month]);",
  ];
  const folder = mkdtempSync(join(tmpdir(), "effects-"));
  try {
    const plugins = [join(root, "scripts/effects.grit")];
    writeFileSync(join(folder, "biome.json"), JSON.stringify({ plugins }));
    writeFileSync(join(folder, "sample.ts"), [...refused, ...allowed].join("\n"));
    const { output } = await runPackage(
      "@biomejs/biome/bin/biome",
      ["lint", "--reporter=github", `--config-path=${folder}`, folder],
      { quiet: true },
    );
    const lines = [...output.matchAll(/title=plugin,.*?line=(\d+)/g)].map((match) => match[1]);
    expect(lines.sort()).toEqual(["1", "2", "3"]);
  } finally {
    rmSync(folder, { recursive: true });
  }
});
