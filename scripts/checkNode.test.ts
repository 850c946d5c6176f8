import { execFileSync } from "node:child_process";
import { expect, it } from "vitest";

/** With a Node that says it is of this version. */
function check(version: string): boolean {
  const script = `
    Object.defineProperty(process.versions, "node", { value: "${version}" });
    require("./scripts/checkNode.js");`;
  try {
    execFileSync(process.execPath, ["-e", script], { stdio: "pipe" });
    return true;
  } catch (failure) {
    expect(String(failure)).toContain(`Node ${version}`);
    return false;
  }
}

it("lets the app start with a Node that runs it, and names the others", () => {
  const allowed = ["20.19.4", "20.20.0", "22.13.0", "22.20.1", "24.3.0", "25.0.0"];
  const refused = ["18.20.0", "20.11.0", "20.19.3", "21.7.0", "22.12.0", "23.11.0", "24.2.0"];
  expect([...allowed, ...refused].filter(check)).toEqual(allowed);
});
