export type * from "./friendInvitations";
export {
  canSendFriendInvite,
  friendInvitationSelection,
  sendFriendInvitations,
} from "./friendInvitations";
export type * from "./GroupAdmissionDrafts";
export {
  GroupAdmissionDrafts,
  groupApplicationKey,
  mergeGroupApplications,
  sameGroupApplicationDraft,
} from "./GroupAdmissionDrafts";
export type * from "./GroupAvatarWorkflow";
export { GroupAvatarWorkflow } from "./GroupAvatarWorkflow";
export type * from "./GroupHistoryEditor";
export { GroupHistoryEditor } from "./GroupHistoryEditor";
export type * from "./GroupManagementDrafts";
export { GroupManagementDrafts, groupOperationBlocked } from "./GroupManagementDrafts";
export type * from "./GroupMentionSearch";
export { GroupMentionSearch } from "./GroupMentionSearch";
export type * from "./groupDraftRules";
export {
  groupInfoConflicts,
  groupInfoDirty,
  groupInfoPatch,
  groupInvitationDirty,
  rebaseGroupInfoDraft,
} from "./groupDraftRules";
export type * from "./groupReceiptVisibility";
export {
  showGroupAdmissionReceipt,
  showGroupMutationReceipt,
} from "./groupReceiptVisibility";
export type * from "./openGroupInvitation";
export { openGroupInvitation } from "./openGroupInvitation";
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
export type * from "./serverMemberSearch";
export { readServerGroupMemberSearch } from "./serverMemberSearch";
export type * from "./shareGroupInvitation";
export { shareGroupInvitation } from "./shareGroupInvitation";
