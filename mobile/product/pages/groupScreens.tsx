import { CreateGroupScreen } from "../../groups/CreateGroupScreen";
import { GroupMemberScreen } from "../../groups/members/GroupMemberScreen";
import { GroupMembersScreen } from "../../groups/members/GroupMembersScreen";
import { GroupScreen } from "../../groups/members/GroupScreen";
import { GroupsScreen } from "../../groups/members/GroupsScreen";
import { PublicGroupsScreen } from "../../groups/PublicGroupsScreen";
import type { GROUP_SCREENS } from "../../ui/page/availableScreens";
import type { ScreenTable } from "./screenTable";

export const groupScreens: ScreenTable<(typeof GROUP_SCREENS)[number]> = {
  "create-group": (_, { generation, isTop, pageKey, dispatch }) => (
    <CreateGroupScreen
      key={generation}
      routeVisible={isTop}
      onCreated={(conversation) => dispatch({ type: "group-created", pageKey, conversation })}
    />
  ),
  "public-groups": () => <PublicGroupsScreen />,
  groups: () => <GroupsScreen />,
  group: ({ groupId }) => <GroupScreen groupId={groupId} />,
  members: ({ groupId }) => <GroupMembersScreen groupId={groupId} />,
  "group-member": ({ groupId, userId }) => <GroupMemberScreen groupId={groupId} userId={userId} />,
};
