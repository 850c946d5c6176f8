import type { ExpoConfig } from "expo/config";
import { AndroidConfig, withAndroidManifest } from "expo/config-plugins";

const SERVICE = "chat.pelio.platform.BackgroundOnlineService";
/** The page of Xiaomi's phones where apps are allowed to go on in the background. */
const AUTO_START = "miui.intent.action.OP_AUTO_START";

/** Names the service of `platform/` that keeps the app online to Android, and says what it is for. */
export const withBackgroundService = (config: ExpoConfig): ExpoConfig =>
  withAndroidManifest(config, (project) => {
    const application = AndroidConfig.Manifest.getMainApplicationOrThrow(project.modResults);
    const service = {
      $: {
        "android:name": SERVICE,
        "android:exported": "false" as const,
        // Of the kinds that Android knows, the others end after some hours or are for something else.
        "android:foregroundServiceType": "specialUse",
      },
      property: [
        {
          $: {
            "android:name": "android.app.PROPERTY_SPECIAL_USE_FGS_SUBTYPE",
            "android:value":
              "Holds the connection to the person's own chat server, which has no push service, so that messages arrive.",
          },
        },
      ],
    };
    const others = application.service?.filter(({ $ }) => $["android:name"] !== SERVICE) ?? [];
    application.service = [...others, service];
    // Android hides other apps' pages from an app that does not name them.
    const [queries = {}] = project.modResults.manifest.queries;
    const action = [{ $: { "android:name": AUTO_START } }];
    const isOther = (intent: object) => !JSON.stringify(intent).includes(AUTO_START);
    queries.intent = [...(queries.intent?.filter(isOther) ?? []), { action }];
    return project;
  });
