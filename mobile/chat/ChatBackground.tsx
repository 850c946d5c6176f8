import { memo } from "react";
import { useChatPage } from "../ui/page/productContext";
import { GlassMaterial } from "../ui/theme/GlassMaterial";
import { useTheme } from "../ui/theme/ThemeContext";
import { IllustratedWallpaper, WallpaperShade } from "../ui/theme/wallpaper";

/** The wallpaper that the person chose, dimmed as much as they like; the plain one is never dimmed. */
export const ChatBackground = memo(function ChatBackground() {
  const { wallpaperId, dark } = useTheme();
  const { preferences, wallpaperDimmingPreview } = useChatPage();
  if (wallpaperId === "solid") return <GlassMaterial tone="ambient" />;
  return (
    <>
      <IllustratedWallpaper id={wallpaperId} dark={dark} chat />
      <WallpaperShade amount={preferences.wallpaperDimming} live={wallpaperDimmingPreview} />
    </>
  );
});
