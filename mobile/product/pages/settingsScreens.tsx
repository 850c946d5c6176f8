import { BackgroundDeliveryHelpScreen } from "../../notifications/BackgroundDeliveryHelpScreen";
import { AccountScreen } from "../../settings/AccountScreen";
import { DevicesScreen } from "../../settings/account/DevicesScreen";
import { PasswordScreen } from "../../settings/account/PasswordScreen";
import { ProfileScreen } from "../../settings/account/ProfileScreen";
import { AppearanceScreen } from "../../settings/appearance/AppearanceScreen";
import { LanguageScreen } from "../../settings/preferences/LanguageScreen";
import { NotificationsScreen } from "../../settings/preferences/NotificationsScreen";
import { PrivacyScreen } from "../../settings/preferences/PrivacyScreen";
import type { SETTINGS_SCREENS } from "../../ui/page/availableScreens";
import type { ScreenTable } from "./screenTable";

export const settingsScreens: ScreenTable<(typeof SETTINGS_SCREENS)[number]> = {
  account: () => <AccountScreen />,
  appearance: () => <AppearanceScreen />,
  notifications: () => <NotificationsScreen />,
  profile: () => <ProfileScreen />,
  password: () => <PasswordScreen />,
  devices: () => <DevicesScreen />,
  privacy: () => <PrivacyScreen />,
  language: () => <LanguageScreen />,
  "background-help": () => <BackgroundDeliveryHelpScreen />,
};
