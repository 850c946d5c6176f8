import { BackgroundDeliveryHelpScreen } from "../../notifications/BackgroundDeliveryHelpScreen";
import { AccountScreen } from "../../settings/AccountScreen";
import { DevicesScreen } from "../../settings/account/DevicesScreen";
import { PasswordScreen } from "../../settings/account/PasswordScreen";
import { ProfileScreen } from "../../settings/account/ProfileScreen";
import { AppearanceScreen } from "../../settings/appearance/AppearanceScreen";
import { LanguageScreen } from "../../settings/preferences/LanguageScreen";
import { NotificationsScreen } from "../../settings/preferences/NotificationsScreen";
import { PrivacyScreen } from "../../settings/preferences/PrivacyScreen";
import { ServerScreen } from "../../settings/ServerScreen";
import { DeleteAccountScreen } from "../../settings/safety/DeleteAccountScreen";
import { ReportScreen } from "../../settings/safety/ReportScreen";
import { SafetyScreen } from "../../settings/safety/SafetyScreen";
import type { SETTINGS_SCREENS } from "./laterKinds";
import type { ScreenTable } from "./screenTable";

export const settingsScreens: ScreenTable<(typeof SETTINGS_SCREENS)[number]> = {
  account: () => <AccountScreen />,
  appearance: () => <AppearanceScreen />,
  notifications: () => <NotificationsScreen />,
  profile: () => <ProfileScreen />,
  password: () => <PasswordScreen />,
  devices: () => <DevicesScreen />,
  server: () => <ServerScreen />,
  safety: () => <SafetyScreen />,
  report: ({ target }) => <ReportScreen target={target} />,
  "delete-account": () => <DeleteAccountScreen />,
  privacy: () => <PrivacyScreen />,
  language: () => <LanguageScreen />,
  "background-help": () => <BackgroundDeliveryHelpScreen />,
};
