import { requireOptionalNativeModule } from "expo";

/** A module of the app's own native side; absent in builds without it. */
export function nativeModule<Module>(name: string): Module | undefined {
  return requireOptionalNativeModule<Module>(name) ?? undefined;
}
