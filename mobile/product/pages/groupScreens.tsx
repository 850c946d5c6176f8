import { CreateGroupScreen } from "../../groups/CreateGroupScreen";
import { GroupAvatarScreen } from "../../groups/editing/GroupAvatarScreen";
import { GroupEditScreen } from "../../groups/editing/GroupEditScreen";
import { GroupManagementScreen } from "../../groups/editing/GroupManagementScreen";
import { GroupApplicationScreen } from "../../groups/joining/GroupApplicationScreen";
import { GroupApplicationsScreen } from "../../groups/joining/GroupApplicationsScreen";
import { GroupJoinRuleScreen } from "../../groups/joining/GroupJoinRuleScreen";
import { JoinGroupScreen } from "../../groups/joining/JoinGroupScreen";
import { GroupMemberScreen } from "../../groups/members/GroupMemberScreen";
import { GroupMembersScreen } from "../../groups/members/GroupMembersScreen";
import { GroupScreen } from "../../groups/members/GroupScreen";
import { GroupsScreen } from "../../groups/members/GroupsScreen";
import { PublicGroupsScreen } from "../../groups/PublicGroupsScreen";
import type { GROUP_SCREENS } from "./laterKinds";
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
  "join-group": () => <JoinGroupScreen />,
  "group-match": ({ groupId }) => <JoinGroupScreen groupId={groupId} />,
  "group-applications": ({ direction, groupId }) => (
    <GroupApplicationsScreen direction={direction} groupId={groupId} />
  ),
  "group-application": ({ groupId, applicantUserId }) => (
    <GroupApplicationScreen groupId={groupId} applicantUserId={applicantUserId} />
  ),
  "group-join-rule": ({ groupId }) => <GroupJoinRuleScreen groupId={groupId} />,
  "group-management": ({ groupId }) => <GroupManagementScreen groupId={groupId} />,
  "group-edit": ({ groupId }) => <GroupEditScreen groupId={groupId} />,
  "group-avatar": ({ groupId }) => <GroupAvatarScreen groupId={groupId} />,
};
