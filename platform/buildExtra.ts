import Constants from "expo-constants";

/** What `app.config.ts` hands on to the app. */
export const buildExtra: Readonly<Record<string, unknown>> = Constants.expoConfig?.extra ?? {};
