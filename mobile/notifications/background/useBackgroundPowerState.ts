/*
 * Gives a screen the power state of the phone, together with a way to read it again and one to
 * open the battery settings. The effect reads when it begins with the app active, and again on
 * each return to it. refresh only raises a counter that the effect depends on, so the effect is
 * torn down and reads anew. Each read takes a number, and its result counts only while that number
 * is the newest.
 */
import { useCallback, useEffect, useState } from "react";
import { appState } from "../../../platform/appState";
import { systemSettings } from "../../../platform/systemSettings";
import {
  backgroundOnlineModule,
  type VelmarBackgroundOnline,
} from "../device/backgroundOnlineModule";
import { type BackgroundPowerState, parseBackgroundPowerState } from "./powerState";

interface PowerReading {
  readonly state: BackgroundPowerState | undefined;
  /** The last read failed, or this build can't read it. */
  readonly failed: boolean;
}

const NOT_READ: PowerReading = { state: undefined, failed: false };
/**
 * A rejected call, an answer that doesn't parse and a build without the calls all end in this one
 * reading.
 */
const FAILED: PowerReading = { state: undefined, failed: true };

/** What the system allows in the background, read again whenever the person comes back to the app. */
export function useBackgroundPowerState(enabled = true) {
  const [reading, setReading] = useState(NOT_READ);
  const [refreshes, setRefreshes] = useState(0);

  // Every refresh reads anew.
  useEffect(() => {
    if (!enabled) return undefined;
    let newest = 0;
    const read = async () => {
      newest += 1;
      const own = newest;
      const result = await readPowerState().catch(() => FAILED);
      if (own === newest) setReading(result);
    };
    const forget = () => {
      // Raising the number without a read makes the running one stale, so its answer is dropped
      // after leaving the app or unmounting.
      newest += 1;
    };
    if (appState.isActive()) void read();
    const unsubscribe = appState.subscribe((active) => {
      if (active) void read();
      else forget();
    });
    return () => {
      forget();
      unsubscribe();
    };
  }, [enabled, refreshes]);

  const refresh = useCallback(() => setRefreshes((count) => count + 1), []);
  return { ...reading, refresh, openBatterySettings };
}

/** Absent unless the build has both calls. */
function powerModule(): VelmarBackgroundOnline | undefined {
  const module = backgroundOnlineModule;
  const isWhole = module?.getPowerState && module.openBatterySettings;
  return isWhole ? (module as VelmarBackgroundOnline) : undefined;
}

async function readPowerState(): Promise<PowerReading> {
  const power = powerModule();
  if (!power) return FAILED;
  return { state: parseBackgroundPowerState(await power.getPowerState()), failed: false };
}

async function openBatterySettings(): Promise<void> {
  const power = powerModule();
  await (power ? power.openBatterySettings() : systemSettings.openApp());
}
