export type * from "./contactIndex";
export {
  contactAlphabet,
  contactInitial,
  createListSearch,
  createPagedContactSearch,
  createSubstringFilter,
  indexContacts,
  prepareContactSearch,
} from "./contactIndex";
export type * from "./contactQr";
export { contactQrPayload, parseContactQr } from "./contactQr";
export type * from "./contacts";
export {
  ContactPageSchema,
  ContactSchema,
  ContactUserIdSchema,
  FriendApplicationPageSchema,
  FriendApplicationSchema,
  FriendApplicationsRequestSchema,
  FriendLookupInputSchema,
  FriendLookupResultSchema,
  MAX_FRIEND_LOOKUP,
  matchesPeerRelationshipChange,
  PeerRelationshipSchema,
  RequestFriendInputSchema,
  RespondFriendApplicationInputSchema,
} from "./contacts";
export type * from "./GroupAvatarWorkflow";
export { GroupAvatarWorkflow } from "./GroupAvatarWorkflow";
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
  RequestJoinGroupInputSchema,
  RespondGroupApplicationInputSchema,
  sameGroupApplication,
} from "./groupAdmission";
export type * from "./groupDrafts";
export {
  GroupAdmissionDrafts,
  GroupManagementDrafts,
  groupApplicationKey,
  groupInfoConflicts,
  groupInfoDirty,
  groupInfoPatch,
  groupInvitationDirty,
  groupOperationBlocked,
  isBoundGroupSettingsSwitch,
  isGroupSettingsSwitch,
  mergeGroupApplications,
  rebaseGroupInfoDraft,
  sameGroupApplicationDraft,
  showGroupAdmissionReceipt,
  showGroupMutationReceipt,
} from "./groupDrafts";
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
export type * from "./groupHistoryPolicy";
export {
  GroupHistoryEditor,
  GroupHistoryPolicySchema,
  GroupHistorySettingsSchema,
  GroupHistoryWindowSchema,
  GroupVisibilitySchema,
  groupHistoryChoices,
  PublicGroupPageRequestSchema,
  PublicGroupPageSchema,
  SetGroupVisibilitySchema,
} from "./groupHistoryPolicy";
export type * from "./groupInvitations";
export {
  canSendFriendInvite,
  friendInvitationSelection,
  GroupInvitationSchema,
  groupInvitationLink,
  openGroupInvitation,
  sendFriendInvitations,
  shareGroupInvitation,
} from "./groupInvitations";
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
export type * from "./memberSearch";
export { GroupMentionSearch, readServerGroupMemberSearch } from "./memberSearch";
export type * from "./profilePreviews";
export {
  nativeProfilePreview,
  ProfilePreviewCache,
  profilePreview,
  readAccountProfile,
  readGroupProfile,
  readNativeAccountProfile,
  readNativeGroupProfile,
  readNativePeerProfile,
  readPeerProfile,
  rememberGroupProfile,
  rememberPeerProfile,
} from "./profilePreviews";
export type * from "./requestBadge";
export {
  countPendingIncomingFriendRequests,
  friendRequestDismissKey,
  readPendingFriendRequestKeys,
  updateFriendRequestBadge,
  visibleFriendRequestCount,
} from "./requestBadge";
export type * from "./shareLinks";
export {
  ContactShareSchema,
  contactShareLink,
  messageCardLabel,
  parseContactShare,
  parseGroupInvitation,
  parseMessageCard,
} from "./shareLinks";
