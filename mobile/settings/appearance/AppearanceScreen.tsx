import { useMemo } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { Gesture, GestureDetector } from "react-native-gesture-handler";
import {
  APPEARANCE_THEMES,
  type Appearance,
  CHAT_WALLPAPERS,
  COLOR_SCHEMES,
  DEFAULT_APPEARANCE,
  MESSAGE_SIZES,
} from "../../../core/kernel/appearance";
import { Gradient } from "../../../platform/Gradient";
import { useLocale } from "../../i18n/LocaleContext";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import type { GlyphName } from "../../ui/icons/glyphs";
import { IconBadge } from "../../ui/icons/IconBadge";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { WallpaperDimmingSlider } from "../../ui/theme/WallpaperDimmingSlider";
import { AppearancePreview } from "./AppearancePreview";
import { Tile, TileGrid, type TileProps } from "./TileGrid";
import { WallpaperTile } from "./WallpaperTile";

const THEME_ICONS: Readonly<Record<Appearance["theme"], GlyphName>> = {
  system: "devices",
  light: "sun",
  dark: "moon",
};

/** How the app looks on this device. Every choice is stored at once. */
export function AppearanceScreen() {
  const product = useProduct();
  const { preferences, savePreferences, active, back } = product;
  // Open chats follow it as well.
  const dimming = product.wallpaperDimmingPreview;
  const { choose, isolate } = useLocale();
  const action = useAction();
  const { busy } = action;
  const scroll = useMemo(() => Gesture.Native(), []);

  const save = (change: Partial<Appearance>) =>
    void action.run(
      () => savePreferences({ ...preferences, ...change }),
      () => action.setNotice("已保存到此设备。"),
    );
  const commitDimming = (wallpaperDimming: number) => {
    const saved = preferences.wallpaperDimming;
    if (wallpaperDimming === saved) return;
    void action.run(async () => {
      try {
        await savePreferences({ ...preferences, wallpaperDimming });
      } catch (cause) {
        dimming.value = saved;
        throw cause;
      }
    });
  };
  return (
    <View style={s.screen}>
      <Header title="外观与字号" back={back} />
      <GestureDetector gesture={scroll} touchAction="pan-y" userSelect="auto">
        <ScrollView contentContainerStyle={s.listContent}>
          <AppearancePreview preferences={preferences} dimming={dimming} />
          <Section>
            <View style={styles.slider}>
              <WallpaperDimmingSlider
                live={dimming}
                saved={preferences.wallpaperDimming}
                disabled={busy || !active || preferences.wallpaper === "solid"}
                scroll={scroll}
                commit={commitDimming}
              />
            </View>
          </Section>
          <Section title="配色方案">
            <TileGrid>
              {COLOR_SCHEMES.map((scheme) => (
                <SchemeTile
                  key={scheme.id}
                  scheme={scheme}
                  selected={scheme.id === preferences.colorScheme}
                  disabled={busy}
                  onPress={() => save({ colorScheme: scheme.id })}
                />
              ))}
            </TileGrid>
          </Section>
          <Section title="聊天壁纸" footer="壁纸会随浅色与深色模式自动切换。">
            <TileGrid>
              {CHAT_WALLPAPERS.map(({ id, title }) => (
                <WallpaperTile
                  key={id}
                  id={id}
                  title={title}
                  selected={id === preferences.wallpaper}
                  disabled={busy}
                  onPress={() => save({ wallpaper: id })}
                />
              ))}
            </TileGrid>
          </Section>
          <Section title="主题" footer="外观仅保存在此设备，不包含账号或消息。">
            {APPEARANCE_THEMES.map(({ id, title }) => (
              <Row
                key={id}
                title={title}
                leading={<IconBadge name={THEME_ICONS[id]} glass />}
                selected={id === preferences.theme}
                disabled={busy}
                onPress={() => save({ theme: id })}
              />
            ))}
          </Section>
          <Section title="消息字号" footer="文字大小也会随系统字体设置调整。">
            {MESSAGE_SIZES.map((size) => (
              <Row
                key={size}
                title={
                  size === DEFAULT_APPEARANCE.messageSize
                    ? `${isolate(`${size} pt`)} · ${choose("默认", "Default")}`
                    : isolate(`${size} pt`)
                }
                literalTitle
                selected={size === preferences.messageSize}
                disabled={busy}
                onPress={() => save({ messageSize: size })}
              />
            ))}
          </Section>
        </ScrollView>
      </GestureDetector>
      <Feedback {...action} success />
    </View>
  );
}

interface SchemeTileProps extends Omit<TileProps, "title" | "framed" | "children"> {
  readonly scheme: (typeof COLOR_SCHEMES)[number];
}

function SchemeTile({ scheme, ...tile }: SchemeTileProps) {
  return (
    <Tile {...tile} title={scheme.title} framed>
      <View style={styles.disc}>
        <Gradient
          colors={scheme.swatch}
          stops={[0, 0.54, 1]}
          from={[0.18, 0]}
          to={[0.82, 1]}
          style={StyleSheet.absoluteFill}
        />
        {tile.selected ? <NativeIcon name="check" size={20} color={scheme.onSwatch} /> : null}
      </View>
    </Tile>
  );
}

const styles = StyleSheet.create({
  slider: { paddingHorizontal: 14, paddingVertical: 10 },
  disc: {
    width: 42,
    height: 42,
    borderRadius: 21,
    overflow: "hidden",
    alignItems: "center",
    justifyContent: "center",
  },
});
