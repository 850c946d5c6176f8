import { useEffect } from "react";
import { whenIdle } from "../../../platform/idle";
import { useTheme } from "../../ui/theme/ThemeContext";
import { prepareChatWallpaper } from "../../ui/theme/wallpaper";

/** Draws the wallpaper's pattern ahead, while nothing else is to be done. */
export function useWallpaperWarmUp(active: boolean): void {
  const { wallpaperId, dark } = useTheme();
  useEffect(() => {
    if (!active || wallpaperId === "solid") return undefined;
    return whenIdle(() => prepareChatWallpaper(wallpaperId, dark));
  }, [active, wallpaperId, dark]);
}
