/** What the system says of how much it lets the app do in the background. */
export interface BackgroundPowerState {
  /** The system's standard battery optimisation applies to the app. */
  readonly batteryOptimized: boolean;
  /** None when the system does not tell. */
  readonly backgroundRestricted: boolean | null;
  readonly powerSaveMode: boolean;
  readonly xiaomi: boolean;
  /** The system last stopped the app's work in the background to save power. */
  readonly lastStopForPower: boolean;
}

export function parseBackgroundPowerState(raw: unknown): BackgroundPowerState {
  const { batteryOptimized, backgroundRestricted, powerSaveMode, xiaomi, lastStopForPower } =
    typeof raw === "object" && raw !== null ? (raw as Record<string, unknown>) : {};
  if (
    typeof batteryOptimized !== "boolean" ||
    (typeof backgroundRestricted !== "boolean" && backgroundRestricted !== null) ||
    typeof powerSaveMode !== "boolean" ||
    typeof xiaomi !== "boolean" ||
    typeof lastStopForPower !== "boolean"
  ) {
    throw new Error("MOBILE-BG-08");
  }
  return { batteryOptimized, backgroundRestricted, powerSaveMode, xiaomi, lastStopForPower };
}
