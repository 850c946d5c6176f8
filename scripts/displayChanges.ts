import type { ExpoConfig } from "expo/config";
import { AndroidConfig, withAndroidManifest } from "expo/config-plugins";

/** What the template leaves out. For a change that is not named Android ends the page, and with it the sign-in. */
const CHANGES = [
  "fontScale",
  "density",
  "fontWeightAdjustment",
  "colorMode",
  "navigation",
  "touchscreen",
];

/** The page stays when the person chooses another size of letters or of the display: React Native draws it anew. */
export const withDisplayChanges = (config: ExpoConfig): ExpoConfig =>
  withAndroidManifest(config, (project) => {
    const { $: activity } = AndroidConfig.Manifest.getMainActivityOrThrow(project.modResults);
    const named = activity["android:configChanges"]?.split("|") ?? [];
    activity["android:configChanges"] = [...new Set([...named, ...CHANGES])].join("|");
    return project;
  });
