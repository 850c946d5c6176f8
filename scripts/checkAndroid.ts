import { execFile } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import sharp from "sharp";
import { buildAndroidScript } from "./androidBuild";
import { root, runPackage } from "./command";
import { endWithParent } from "./endWithParent";

/** What can be known of the Android package without Android's own tools. */

const MANIFEST = "android/src/main/AndroidManifest.xml";
const project = join(root, "android");
const appManifest = join(project, "app/src/main/AndroidManifest.xml");
const resources = join(project, "app/src/main/res");

async function checkAndroid(): Promise<string[]> {
  await compileScript(await buildAndroidScript());
  await rm(project, { recursive: true, force: true });
  try {
    const build = await runPackage("expo/bin/cli", ["prebuild", "-p", "android", "--no-install"], {
      quiet: true,
      env: { CI: "1", EXPO_OFFLINE: "1" },
    });
    if (!build.ok) return [build.output];
    return [...manifestFaults(), ...unlistedPermissions(), ...(await strangePictures())];
  } finally {
    await rm(project, { recursive: true, force: true });
  }
}

/** As the engine of a phone reads it. */
async function compileScript(script: string): Promise<void> {
  const folder = { linux: "linux64-bin", darwin: "osx-bin", win32: "win64-bin" }[
    process.platform as string
  ];
  const compiler = join(root, `node_modules/hermes-compiler/hermesc/${folder}/hermesc`);
  const out = join(tmpdir(), `android-${process.pid}.hbc`);
  await promisify(execFile)(compiler, ["-emit-binary", "-O0", "-w", "-out", out, script]);
  await rm(out);
}

/**
 * Without any of these Android refuses the service that holds the connection, lets it sleep, hides a page of the
 * settings, or signs out with another size of letters.
 */
function manifestFaults(): string[] {
  const source = readFileSync(join(root, "platform/BackgroundOnlineService.kt"), "utf8");
  const name = `${/^package (\S+)/.exec(source)?.[1]}.BackgroundOnlineService`;
  const manifest = readFileSync(appManifest, "utf8");
  const services = [...manifest.matchAll(/<service .*?<\/service>/gs)].map(([service]) => service);
  const service = services.find((text) => text.includes(`"${name}"`)) ?? "";
  const page = /<activity [^>]*".MainActivity"[^>]*>/.exec(manifest)?.[0] ?? "";
  const queries = /<queries>.*<\/queries>/s.exec(manifest)?.[0] ?? "";
  const lacks = (place: string, parts: readonly string[]) =>
    parts.filter((part) => !place.includes(part)).map((part) => `The manifest lacks ${part}`);
  return [
    ...lacks(service, [
      `<service android:name="${name}"`,
      'android:foregroundServiceType="specialUse"',
      '<property android:name="android.app.PROPERTY_SPECIAL_USE_FGS_SUBTYPE"',
    ]),
    ...lacks(page, ["fontScale", "density", "fontWeightAdjustment", "colorMode"]),
    ...lacks(page, ["navigation", "touchscreen"]),
    ...lacks(queries, ['<action android:name="miui.intent.action.OP_AUTO_START"/>']),
    ...lacks(manifest, [
      '<uses-permission android:name="android.permission.FOREGROUND_SERVICE"/>',
      '<uses-permission android:name="android.permission.FOREGROUND_SERVICE_SPECIAL_USE"/>',
      '<uses-permission android:name="android.permission.WAKE_LOCK"/>',
    ]),
  ];
}

/** What a package asks for and `app.config.ts` neither lists nor blocks. */
function unlistedPermissions(): string[] {
  const permissionsOf = (manifest: string) =>
    [
      ...readFileSync(manifest, "utf8").matchAll(/<uses-permission[^>]*android:name="([^"]+)"/g),
    ].map(([, name = ""]) => name);
  const known = permissionsOf(appManifest);
  const packages = join(root, "node_modules");
  return readdirSync(packages, { recursive: true, encoding: "utf8" })
    .filter((file) => file.endsWith(MANIFEST))
    .flatMap((file) =>
      permissionsOf(join(packages, file))
        .filter((name) => !known.includes(name))
        .map((name) => `${file} asks for ${name}: list or block it in app.config.ts`),
    );
}

/** Of a colour's 255 steps, on average. */
const MOST_DIFFERENCE = 8;
const pictures = {
  "mipmap-xxxhdpi/ic_launcher_foreground.webp": "launcher",
  "mipmap-xxxhdpi/ic_launcher_monochrome.webp": "launcher-one-colour",
  "drawable-xxxhdpi/notification_icon.png": "notification",
  "drawable-xxxhdpi/splashscreen_logo.png": "logo",
};

/** Without its settings the package shows the pictures of a template, or none. */
async function strangePictures(): Promise<string[]> {
  const faults: string[] = [];
  for (const [name, source] of Object.entries(pictures)) {
    const wanted = await thumbnail(join(root, `assets/branding/${source}.png`));
    const drawn = await thumbnail(join(resources, name)).catch(() => Buffer.alloc(wanted.length));
    const difference = wanted.reduce((sum, value, at) => sum + Math.abs(value - drawn[at]!), 0);
    if (difference / wanted.length > MOST_DIFFERENCE) {
      faults.push(`${name} does not show assets/branding/${source}.png`);
    }
  }
  return faults;
}

/** The picture without the room around it. */
const thumbnail = async (path: string): Promise<Buffer> => {
  const figure = await sharp(path).ensureAlpha().trim().toBuffer();
  return sharp(figure).resize(16, 16, { fit: "fill" }).raw().toBuffer();
};

endWithParent();
checkAndroid()
  .then((faults) => {
    console.log(faults.length === 0 ? "✓ Android" : `✗ Android\n${faults.join("\n")}`);
    process.exit(faults.length === 0 ? 0 : 1);
  })
  .catch((error) => {
    console.error(error);
    process.exit(1);
  });
