export type * from "./accountRecords";
export {
  AccountAvatarSchema,
  AccountDevicePageSchema,
  AccountDeviceSchema,
  AccountLanguageSchema,
  AccountPreferenceChangeSchema,
  AccountPreferencesSchema,
  AccountProfileSchema,
  AvatarInputSchema,
  applyAccountPreference,
  ChangePasswordInputSchema,
  ChangePasswordResultSchema,
  DEFAULT_ACCOUNT_PREFERENCES,
  LanguagePreferenceSchema,
  MAX_AVATAR_BYTES,
  ProfileInputSchema,
  RevokeDeviceResultSchema,
  readDevicesThroughSession,
} from "./accountRecords";
export { createApiClient } from "./apiClient";
export type * from "./ClientMetrics";
export {
  CLIENT_METRIC_KINDS,
  CLIENT_METRIC_PLATFORMS,
  ClientMetricSchema,
  ClientMetricsBatchSchema,
  createClientMetricsReporter,
} from "./ClientMetrics";
export {
  isSessionRevocationCaptureFor,
  isSessionRevocationCaptureForPort,
  isSessionRevocationProofFor,
} from "./captures";
export type * from "./contract";
export { mediaBodyBuffer, readVideoPlaybackBody } from "./media";
export { requestOpenImUser } from "./openImRest";
export type * from "./presenceRecords";
export {
  AdminAccountStateSchema,
  AdminCreateGroupSchema,
  AdminCreateUserSchema,
  AdminGroupMemberChangeSchema,
  AdminGroupMemberSchema,
  AdminGroupMembersPageSchema,
  AdminGroupSchema,
  AdminUserPageSchema,
  AdminUserSchema,
  AdminUserStateInputSchema,
  BrowserApplicationTargetSchema,
  PresenceQuerySchema,
  PresenceResultSchema,
  ServerPolicySchema,
  ServerPolicySnapshotSchema,
  ServerPolicyUpdateSchema,
  UserPresenceSchema,
  WebPushPublicKeySchema,
  WebPushSubscriptionSchema,
} from "./presenceRecords";
export type * from "./pushRecords";
export {
  MAX_PUSH_DEVICES_PER_ACCOUNT,
  MAX_PUSH_DEVICES_PER_SESSION,
  PUSH_DEVICE_RECEIPT_LIMIT,
  PUSH_DEVICE_REGISTRATION_TTL_MS,
  PushDeviceBindingSchema,
  PushDeviceIdentitySchema,
  PushDeviceMutationResultSchema,
  PushDeviceRegistrationSchema,
  PushDeviceRevocationSchema,
  PushDeviceStateSchema,
} from "./pushRecords";
export type * from "./relayRecords";
export {
  locatorSchema,
  NativeFcmProbeSchema,
  NativeRelayLedgerEntrySchema,
  RelayBindingNameSchema,
  RelayBindingReceiptSchema,
  RelayConfigurationSchema,
  RelayConfirmationSchema,
  RelayConfirmRequestSchema,
  RelayEnvelopeSchema,
  RelayEventSchema,
  RelayGrantRequestSchema,
  RelayGrantSchema,
  RelayRevocationRequestSchema,
  RelayRevocationSchema,
  RelayStatusRequestSchema,
  RelayStatusSchema,
} from "./relayRecords";
export type * from "./safetyRecords";
export {
  AdminDeletionPageSchema,
  AdminDeletionSchema,
  AdminSafetyPolicySchema,
  AdvanceDeletionSchema,
  CreateSafetyReportSchema,
  DeletionCleanupSchema,
  DeletionEvidenceSchema,
  DeletionProofSchema,
  DeletionStatusSchema,
  EMPTY_DELETION_CLEANUP,
  EMPTY_SAFETY_POLICY,
  ManagedGroupIdSchema,
  ManagedUserIdSchema,
  PublicRequestDeletionSchema,
  PublicSafetyPolicySchema,
  ReportReasonSchema,
  RequestDeletionSchema,
  ReviewDeletionSchema,
  ReviewSafetyReportSchema,
  requiredSafetyPolicy,
  SafetyCaseContentSchema,
  SafetyConsentSchema,
  SafetyPolicySchema,
  SafetyPolicyUpdateSchema,
  SafetyReportPageSchema,
  SafetyReportSchema,
  SafetyTargetSchema,
} from "./safetyRecords";
export { isExpiredOnArrival } from "./signIn";
