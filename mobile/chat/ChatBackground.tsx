import { memo } from "react";
import { GlassMaterial } from "../ui/GlassMaterial";
import { useChatPage } from "../ui/productContext";
import { useTheme } from "../ui/ThemeContext";
import { IllustratedWallpaper, WallpaperShade } from "../ui/wallpaper";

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
