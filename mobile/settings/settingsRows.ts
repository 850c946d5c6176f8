import type { AccountPreferences } from "../../core/api/accountRecords";
import type { Locale } from "../../core/i18n/locale";
import { APPEARANCE_THEMES, type Appearance, COLOR_SCHEMES } from "../../core/kernel/appearance";
import { LANGUAGE_NAMES } from "../../core/kernel/languages";
import type { GlyphName } from "../ui/icons/glyphs";
import type { ProductRoute } from "../ui/page/contracts";

export interface SettingsRow {
  readonly icon: GlyphName;
  /** A Chinese source text. */
  readonly title: string;
  /** In the language of the interface. */
  readonly subtitle: string;
  readonly route: ProductRoute;
}

export interface SettingsRowsInput {
  readonly locale: Pick<Locale, "t" | "choose" | "isolate">;
  readonly preferences: Appearance;
  readonly accountPreferences: AccountPreferences | undefined;
}

/** What can be set, in the order of the settings tab. */
export function settingsRows(input: SettingsRowsInput): SettingsRow[] {
  const { choose } = input.locale;
  const rows: SettingsRow[] = [
    {
      icon: "user",
      title: "编辑资料",
      subtitle: choose("用户名称和头像", "Display name and profile photo"),
      route: { kind: "profile" },
    },
    {
      icon: "lock",
      title: "隐私与安全",
      subtitle: choose("账号查找、黑名单和密码", "Account search, blocked contacts, password"),
      route: { kind: "privacy" },
    },
    {
      icon: "bell",
      title: "通知与声音",
      subtitle: choose("提醒、声音和消息预览", "Alerts, sounds and message previews"),
      route: { kind: "notifications" },
    },
    {
      icon: "folder",
      title: "聊天分组",
      subtitle: choose("整理单聊和群聊", "Organize direct and group chats"),
      route: { kind: "chat-folders" },
    },
    {
      icon: "palette",
      title: "外观与字号",
      subtitle: appearanceSummary(input),
      route: { kind: "appearance" },
    },
    {
      icon: "devices",
      title: "设备",
      subtitle: choose("查看和管理登录设备", "Review your signed-in devices"),
      route: { kind: "devices" },
    },
    {
      icon: "globe",
      title: "语言",
      subtitle: languageSummary(input),
      route: { kind: "language" },
    },
  ];
  return rows;
}

function appearanceSummary({ locale: { t, isolate }, preferences }: SettingsRowsInput): string {
  const { theme, colorScheme, messageSize } = preferences;
  const themeTitle = APPEARANCE_THEMES.find(({ id }) => id === theme)?.title ?? "浅色";
  const scheme = COLOR_SCHEMES.find(({ id }) => id === colorScheme)?.title ?? "栎聊暖橙";
  return `${t(themeTitle)} · ${t(scheme)} · ${isolate(`${messageSize} pt`)}`;
}

function languageSummary({ locale: { choose }, accountPreferences }: SettingsRowsInput): string {
  const language = accountPreferences?.language ?? "system";
  return language === "system" ? choose("跟随系统", "System") : LANGUAGE_NAMES[language];
}
