import { useRef } from "react";
import { StyleSheet, Text, View } from "react-native";
import { useSharedValue } from "react-native-reanimated";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../Avatar";
import { Header } from "../Header";
import { HeaderButton } from "../HeaderButton";
import { ComposerBlurTarget, ComposerDockBlur } from "../theme/ComposerBackdrop";
import { GlassMaterial } from "../theme/GlassMaterial";
import { s } from "../theme/styles";
import { useTheme } from "../theme/ThemeContext";
import { WallpaperDimmingSlider } from "../theme/WallpaperDimmingSlider";
import { IllustratedWallpaper, WallpaperShade } from "../theme/wallpaper";

const nothing = () => undefined;
const texts = [
  "The bus leaves at seven.",
  "好的，我会准时到。",
  "نلتقي عند المحطة",
  "Bring water!",
];

export function ChatPage() {
  const theme = useTheme();
  const { rtl } = useLocale();
  const dimming = useSharedValue(20);
  const target = useRef<View>(null);
  return (
    <View style={s.screen}>
      <ComposerBlurTarget targetRef={target}>
        <View style={[s.grow, { backgroundColor: theme.wallpaper }]}>
          <IllustratedWallpaper id={theme.wallpaperId} dark={theme.dark} chat />
          <WallpaperShade amount={20} live={dimming} />
          <Header
            title="Weekend Hikers"
            literalTitle
            subtitle="已连接"
            back={nothing}
            translucent
            leading={<Avatar name="Hikers" groupId="hikers" size={38} />}
            onTitlePress={nothing}
            right={<HeaderButton title="更多" icon="more" outlined onPress={nothing} />}
          />
          <View style={styles.messages}>
            {texts.map((text, index) => {
              const own = index % 2 === 1;
              return (
                <View
                  key={text}
                  style={[
                    styles.bubble,
                    {
                      alignSelf: own !== rtl ? "flex-end" : "flex-start",
                      backgroundColor: own ? theme.outgoing : theme.incoming,
                    },
                  ]}
                >
                  <GlassMaterial tone={own ? "bubble-out" : "bubble-in"} radius={18} />
                  <Text style={[styles.text, { color: own ? theme.outgoingText : theme.text }]}>
                    {text}
                  </Text>
                </View>
              );
            })}
          </View>
        </View>
      </ComposerBlurTarget>
      <View style={styles.dock}>
        <ComposerDockBlur blurTarget={target} bottomInset={0} />
        <WallpaperDimmingSlider live={dimming} saved={20} disabled={false} commit={nothing} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  messages: { padding: 14, gap: 8 },
  bubble: { maxWidth: "78%", borderRadius: 18, paddingHorizontal: 14, paddingVertical: 9 },
  text: { fontSize: 17, lineHeight: 23 },
  dock: { position: "absolute", left: 0, right: 0, bottom: 0, padding: 16 },
});
