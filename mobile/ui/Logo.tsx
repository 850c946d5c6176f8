import { View } from "react-native";
import type { BundledPicture } from "../../platform/doors";
import { useLocale } from "../i18n/LocaleContext";
import { NativeImage } from "./icons/NativeImage";

const logo: BundledPicture = require("../../assets/branding/logo.png");

export function Logo({ size }: { readonly size: number }) {
  const { language } = useLocale();
  return (
    <View role="img" aria-label={language === "zh-CN" ? "栎聊" : "Pelio Chat"}>
      <NativeImage source={logo} memoryCache style={{ width: size, height: size }} />
    </View>
  );
}
