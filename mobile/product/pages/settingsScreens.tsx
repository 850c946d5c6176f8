import { BackgroundDeliveryHelpScreen } from "../../notifications/BackgroundDeliveryHelpScreen";
import { AccountScreen } from "../../settings/AccountScreen";
import { AppearanceScreen } from "../../settings/appearance/AppearanceScreen";
import type { SETTINGS_SCREENS } from "../../ui/page/availableScreens";
import type { ScreenTable } from "./screenTable";

export const settingsScreens: ScreenTable<(typeof SETTINGS_SCREENS)[number]> = {
  account: () => <AccountScreen />,
  appearance: () => <AppearanceScreen />,
  "background-help": () => <BackgroundDeliveryHelpScreen />,
};
