const path = require("node:path");
const { getDefaultConfig } = require("expo/metro-config");

const config = getDefaultConfig(__dirname);

// Built output and the local server's data are no source: leave them out of the bundler's crawl.
const ignored = ["dist", ".data"].map(
  (folder) =>
    new RegExp(`^${path.join(__dirname, folder).replace(/[.*+?^${}()|[\]\\]/g, "\\$&")}[/\\\\].*`),
);
config.resolver.blockList = [config.resolver.blockList ?? []].flat().concat(ignored);

const languageFiles = path.join(__dirname, ".cache/languages");
require("tsx/cjs/api")
  .require("./scripts/languageFiles.ts", __filename)
  .writeLanguageFiles(languageFiles);
config.resolver.extraNodeModules = { "language-files": languageFiles };

// A module runs when it is first used: most of the app has nothing to do with the first screen.
config.transformer.getTransformOptions = async () => ({
  transform: { experimentalImportSupport: false, inlineRequires: true },
});

// Build settings end up in the transformed modules.
const settings = Object.entries(process.env).filter(([name]) =>
  /^(EXPO_PUBLIC_.*|ANDROID_NOTIFICATION_MODE|NOTIFICATION_RELAY_.*)$/.test(name),
);
config.cacheVersion = `settings: ${JSON.stringify(settings.sort())}`;

module.exports = config;
