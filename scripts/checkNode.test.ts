import { execFile } from "node:child_process";
import { expect, it } from "vitest";

/** What the check says after such a beginning; nothing when the app may start. */
function check(beginning: string): Promise<string> {
  const script = `${beginning}; require("./scripts/checkNode.js")`;
  return new Promise((resolve) => {
    execFile(process.execPath, ["-e", script], (failure, _, said) => {
      expect(Boolean(failure)).toBe(said !== "");
      resolve(said);
    });
  });
}

it("lets the app start with a Node that runs it, and names the others", async () => {
  const allowed = ["20.19.4", "20.20.0", "22.13.0", "22.20.1", "24.3.0", "25.0.0"];
  const refused = ["18.20.0", "20.11.0", "20.19.3", "21.7.0", "22.12.0", "23.11.0", "24.2.0"];
  const said = await Promise.all(
    [...allowed, ...refused].map((version) =>
      check(`Object.defineProperty(process.versions, "node", { value: "${version}" })`),
    ),
  );
  expect(said).toEqual([
    ...allowed.map(() => ""),
    ...refused.map((version) => expect.stringContaining(`Node ${version}`)),
  ]);
});

it("says what helps where the database is missing", async () => {
  const said = await check(`
    const modules = require("node:module");
    const load = modules._load;
    modules._load = (name, ...rest) => {
      if (name === "libsql") throw new Error("Cannot find module 'libsql'");
      return load(name, ...rest);
    }`);
  expect(said).toMatch(/^Pelio Chat can't open its database \(Cannot find .* run "npm ci"\.\n$/i);
});
