import { memo } from "react";
import { useChatPage } from "../ui/page/productContext";
import { GlassMaterial } from "../ui/theme/GlassMaterial";
import { useTheme } from "../ui/theme/ThemeContext";
import { IllustratedWallpaper, WallpaperShade } from "../ui/theme/wallpaper";

/** The wallpaper that the person chose, dimmed as much as they like. */
export const ChatBackground = memo(function ChatBackground() {
  const { wallpaperId, dark } = useTheme();
  const { preferences, wallpaperDimmingPreview } = useChatPage();
  return (
    <>
      {wallpaperId === "solid" ? <GlassMaterial tone="ambient" /> : null}
      <IllustratedWallpaper id={wallpaperId} dark={dark} chat />
      <WallpaperShade amount={preferences.wallpaperDimming} live={wallpaperDimmingPreview} />
    </>
  );
});
