export type * from "./groupAdmission";
export {
  GroupApplicationEnvelopeSchema,
  GroupApplicationIdentitySchema,
  GroupApplicationLookupSchema,
  GroupApplicationPageSchema,
  GroupApplicationResponseReceiptSchema,
  GroupApplicationSchema,
  GroupApplicationsRequestSchema,
  GroupJoinBindingSchema,
  groupOperationAllowed,
  groupOperationMatches,
  groupOperationTargetIds,
  isBoundGroupSettingsSwitch,
  isGroupSettingsSwitch,
  RequestJoinGroupInputSchema,
  RespondGroupApplicationInputSchema,
  sameGroupApplication,
} from "./groupAdmission";
export type * from "./groupExit";
export {
  cloneGroupExitRequest,
  GroupExitInputSchema,
  groupExitAllowed,
  groupExitMatches,
  groupExitOutcome,
  MAX_GROUP_EXIT_RECEIPTS,
  ReconcileGroupExitInputSchema,
} from "./groupExit";
export type * from "./groupHistoryRecords";
export {
  GroupHistoryPolicySchema,
  GroupHistorySettingsSchema,
  GroupHistoryWindowSchema,
  GroupVisibilitySchema,
  groupHistoryChoices,
  PublicGroupPageRequestSchema,
  PublicGroupPageSchema,
  SetGroupVisibilitySchema,
} from "./groupHistoryRecords";
export type * from "./groupMutationMatching";
export { groupMutationMatches } from "./groupMutationMatching";
export type * from "./groupPermissions";
export {
  canInviteGroupMembers,
  canManageGroup,
  canMuteGroupMember,
  canReadGroupMedia,
  canReadGroupMembers,
  canRemoveGroupMember,
  canSendGroupText,
  canSetGroupMemberNickname,
  canSetGroupMemberRole,
  canTransferGroupOwner,
  groupManagementAllowed,
  groupMutationTargetIds,
  InviteGroupMembersInputSchema,
  MAX_GROUP_MUTATION_RECEIPTS,
  normalizeGroupAnnouncement,
  ReconcileGroupMutationInputSchema,
  RemoveGroupMemberInputSchema,
  SetGroupMemberMuteInputSchema,
  SetGroupMemberNicknameInputSchema,
  SetGroupMemberRoleInputSchema,
  SetGroupMuteInputSchema,
  TransferGroupOwnerInputSchema,
  UpdateGroupInfoInputSchema,
} from "./groupPermissions";
export type * from "./groupPhotoPointer";
export {
  GroupAvatarPointerSchema,
  groupAvatarFaceUrl,
  parseGroupAvatarFaceUrl,
  sameGroupAvatar,
} from "./groupPhotoPointer";
export type * from "./groupReadRaces";
export {
  GroupReadRaceError,
  isGroupReadRaceError,
  readSettled,
  waitForGroupMutationConfirmation,
} from "./groupReadRaces";
export type * from "./groupRecords";
export {
  CreateGroupInputSchema,
  GroupCreationBindingSchema,
  GroupDetailsSchema,
  GroupIdSchema,
  GroupJoinRuleSchema,
  GroupMemberListFilterSchema,
  GroupMemberLookupRequestSchema,
  GroupMemberPageSchema,
  GroupMemberPresenceListSchema,
  GroupMemberPresenceSchema,
  GroupMemberSchema,
  GroupMemberSearchQuerySchema,
  GroupMembersRequestSchema,
  GroupPageRequestSchema,
  GroupPageSchema,
  GroupSummarySchema,
  groupIdForCreation,
  groupMemberPageExceedsDirectoryScope,
  groupMemberPagination,
  isGroupMemberMuted,
  MAX_INITIAL_GROUP_FRIENDS,
  matchesGroupMemberFilter,
  matchesGroupMemberQuery,
  PERMANENT_GROUP_MUTE_END_MS,
  selectMatchingGroupMembers,
} from "./groupRecords";
