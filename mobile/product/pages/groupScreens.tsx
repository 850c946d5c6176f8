import { CreateGroupScreen } from "../../groups/CreateGroupScreen";
import { PublicGroupsScreen } from "../../groups/PublicGroupsScreen";
import type { GROUP_SCREENS } from "../../ui/page/availableScreens";
import type { ScreenTable } from "./screenTable";

export const groupScreens: ScreenTable<(typeof GROUP_SCREENS)[number]> = {
  "create-group": (_, { generation, isTop }) => (
    <CreateGroupScreen key={generation} routeVisible={isTop} />
  ),
  "public-groups": () => <PublicGroupsScreen />,
};
