import { BackgroundDeliveryHelpScreen } from "../../notifications/BackgroundDeliveryHelpScreen";
import { AccountScreen } from "../../settings/AccountScreen";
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
  privacy: () => <PrivacyScreen />,
  language: () => <LanguageScreen />,
  "background-help": () => <BackgroundDeliveryHelpScreen />,
};
