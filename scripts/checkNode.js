// Plain, so that every Node runs it, however old: what the app is built with ends in a riddle there.
const ranges = require("../package.json").engines.node.split(" || ");
const current = process.versions.node;

const numbers = (version) => version.replace(/^\D+/, "").split(".").map(Number);
const [major, minor, patch] = numbers(current);

const works = ranges.some((range) => {
  const [leastMajor, leastMinor = 0, leastPatch = 0] = numbers(range);
  if (major !== leastMajor) return range.startsWith(">=") && major > leastMajor;
  return minor > leastMinor || (minor === leastMinor && patch >= leastPatch);
});

if (!works) {
  const needed = ranges.map((range) => {
    const least = range.replace(/^\D+/, "");
    return range.startsWith(">=")
      ? `${least} or newer`
      : `${least} or a later ${parseInt(least, 10)}`;
  });
  console.error(`Pelio Chat does not run with Node ${current}. It needs ${needed.join(", ")}.`);
  process.exitCode = 1;
}

// npm leaves out what there is no ready-made program for, and says nothing of it.
try {
  if (works) require("libsql");
} catch (error) {
  const [reason] = error.message.split("\n", 1);
  const isOtherWindows = process.platform === "win32" && process.arch !== "x64";
  const help = isOtherWindows ? "Install Node for x64, which runs here too, and then run" : "Run";
  console.error(`Pelio Chat can't open its database (${reason}). ${help} "npm ci".`);
  process.exitCode = 1;
}
