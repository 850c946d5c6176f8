import { CreateGroupScreen } from "../../groups/CreateGroupScreen";
import type { GROUP_SCREENS } from "../../ui/page/availableScreens";
import type { ScreenTable } from "./screenTable";

export const groupScreens: ScreenTable<(typeof GROUP_SCREENS)[number]> = {
  "create-group": (_, { generation, isTop }) => (
    <CreateGroupScreen key={generation} routeVisible={isTop} />
  ),
};
