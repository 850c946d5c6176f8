import { Pressable, StyleSheet, Text } from "react-native";
import { clipboard } from "../../platform/clipboard";
import { links } from "../../platform/links";
import { useLocale } from "../i18n/LocaleContext";
import { usePrompt } from "./feedback/prompt";
import { IconBadge } from "./icons/IconBadge";
import { Row } from "./Row";
import { useTheme } from "./theme/ThemeContext";

/** The host of the product's web site, when it has one, is fixed when the bundle is built. */
const siteHost = process.env.EXPO_PUBLIC_SITE_HOST;

/** Without a site the notice lies on the server that a browser's page came from, or that the person has chosen. */
function privacyPage(language: string, serverOrigin: string | undefined): string | undefined {
  if (siteHost) return `https://${siteHost}/client-privacy/`;
  const origin = typeof document === "undefined" ? serverOrigin : document.location.origin;
  return origin && `${origin}/client-privacy/${language}.html`;
}

export interface ClientPrivacyLinkProps {
  /** A row of the settings in place of a plain link. */
  readonly settings?: boolean;
  /** The chosen server, once there is one. */
  readonly serverOrigin?: string | undefined;
}

export function ClientPrivacyLink({ settings = false, serverOrigin }: ClientPrivacyLinkProps) {
  const theme = useTheme();
  const { choose, language } = useLocale();
  const prompt = usePrompt();
  const address = privacyPage(language, serverOrigin);
  const title = choose("客户端隐私说明", "Client privacy notice");
  if (!address) return null;
  const open = () =>
    links.open(address).catch(() => prompt(choose("无法打开链接", "Unable to open link"), address));
  if (settings) {
    return (
      <Row
        leading={<IconBadge name="info" glass />}
        title={title}
        literalTitle
        subtitle="Pelio Chat developer"
        literalSubtitle
        onPress={open}
      />
    );
  }
  return (
    <Pressable
      role="link"
      onPress={open}
      style={({ pressed }) => [styles.link, pressed && styles.pressed]}
    >
      <Text style={[styles.title, { color: theme.text }]}>{title}</Text>
    </Pressable>
  );
}

/** Copies the private receipt of an account deletion; false when the clipboard refused it. */
export const copyNativeDeletionReceipt = (receipt: string): Promise<boolean> =>
  clipboard.copySensitive(receipt);

const styles = StyleSheet.create({
  link: { minHeight: 44, alignItems: "center", justifyContent: "center" },
  pressed: { opacity: 0.65 },
  title: { fontSize: 14, lineHeight: 20, textDecorationLine: "underline", textAlign: "center" },
});
