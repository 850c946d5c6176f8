import { readdirSync, readFileSync } from "node:fs";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type CommandResult, root, runProgram } from "./command";
import { endWithParent } from "./endWithParent";

/**
 * The Kotlin of `platform/`, checked without Android's own tools: against the sources of Expo and React Native, and a
 * stand-in for Android in `scripts/kotlin/system`.
 */

const compiler = ".cache/kotlin/node_modules/kotlin-compiler";
const expo = "node_modules/expo-modules-core/android/src";
const react = "node_modules/react-native/ReactAndroid/src/main/java/com/facebook/react";
const system = "scripts/kotlin/system";
const FAULTS = "scripts/kotlin/Faults.kt";

async function checkKotlin(): Promise<string[]> {
  const out = await mkdtemp(join(tmpdir(), "pelio-kotlin-"));
  try {
    return (await Promise.all([typeFaults(out), behaviourFaults(out)])).flat();
  } finally {
    await rm(out, { recursive: true, force: true });
  }
}

/**
 * Expo and React Native have thousands of errors here, for want of Android. Ours count, and those in `Faults.kt`, which
 * have to be found: a compiler that ended early, or sees no difference, finds fewer.
 */
async function typeFaults(out: string): Promise<string[]> {
  const reactParts = ["bridge", "common", "jstasks", "modules/appregistry", "turbomodule"];
  const { output } = await compile(join(out, "all"), [
    `${expo}/main/java`,
    `${expo}/withoutCompose`,
    ...reactParts.map((part) => `${react}/${part}`),
    system,
    "platform",
    // Its errors come last, in this order as in that of the alphabet.
    FAULTS,
  ]);
  const errors = output.split("\n").filter((line) => line.includes(": error: "));
  const missed = readFileSync(join(root, FAULTS), "utf8")
    .split("\n")
    .flatMap((line, at) => (line.endsWith("// fault") ? [`${FAULTS}:${at + 1}:`] : []))
    .filter((place) => !errors.some((error) => error.startsWith(place)));
  if (missed.length > 0) {
    const end = output.slice(-2000);
    return [
      `The compiler has not found what is wrong in ${missed.join(" ")} It ended with:\n${end}`,
    ];
  }
  return errors.filter((error) => /^(platform|scripts\/kotlin\/system)\//.test(error));
}

/** Runs it on the stand-in, with React Native's own tasks and a stand-in for the rest of the toolkit. */
async function behaviourFaults(out: string): Promise<string[]> {
  const classes = join(out, "run");
  const built = await compile(classes, [
    `${react}/jstasks`,
    `${react}/common/LifecycleState.kt`,
    `${react}/modules/appregistry/AppRegistry.kt`,
    system,
    "scripts/kotlin/toolkit",
    "scripts/kotlin/BackgroundOnlineTest.kt",
    "platform",
  ]);
  if (!built.ok) return [built.output];
  const { ok, output } = await java([
    ...["-cp", [classes, `${compiler}/lib/kotlin-stdlib.jar`].join(":")],
    "chat.pelio.platform.BackgroundOnlineTestKt",
  ]);
  return ok ? [] : [output];
}

function compile(out: string, sources: readonly string[]): Promise<CommandResult> {
  return java([
    ...["--add-opens", "java.base/java.util=ALL-UNNAMED", "-Xmx1g"],
    // For something this short, making the compiler itself fast takes longer than it saves.
    ...["-XX:TieredStopAtLevel=1", "-XX:+UseSerialGC"],
    ...["-cp", `${compiler}/lib/kotlin-compiler.jar`],
    "org.jetbrains.kotlin.cli.jvm.K2JVMCompiler",
    ...["-kotlin-home", compiler, "-nowarn", "-d", out],
    ...["-cp", `${compiler}/lib/kotlinx-coroutines-core-jvm.jar`],
    ...sources.flatMap(sourceFiles),
  ]);
}

const java = (args: readonly string[]) => runProgram("java", args, { quiet: true });

/** One by one: the compiler takes a folder for the root of all packages. */
function sourceFiles(path: string): string[] {
  if (path.endsWith(".kt")) return [path];
  return readdirSync(join(root, path), { recursive: true, encoding: "utf8" })
    .filter((file) => /\.(kt|java)$/.test(file))
    .map((file) => `${path}/${file}`);
}

endWithParent();
checkKotlin()
  .then((faults) => {
    console.log(faults.length === 0 ? "✓ Kotlin" : `✗ Kotlin\n${faults.join("\n")}`);
    process.exit(faults.length === 0 ? 0 : 1);
  })
  .catch((error) => {
    console.error(error);
    process.exit(1);
  });
