import type { AccountScope } from "../kernel/accountScope";
import type { EndpointOptions, InstanceDescriptor } from "../kernel/instance";
import type {
  AuthSession,
  ClientPlatform,
  GeneratedRegisterInput,
  ImCredentials,
  LoginInput,
  RegisterInput,
  SessionResumeTicket,
  User,
} from "../kernel/signInRecords";
import type { MutualGroupsPage, MutualGroupsRequest } from "../messages/assetRecords";
import type {
  PreparedPrivateAttachment,
  PreparePrivateAttachmentInput,
  PrivateAttachmentAccess,
  PrivateAttachmentMetadata,
  PrivateAttachmentReference,
  PrivateVoicePlayback,
} from "../messages/attachments";
import type {
  PreparedPrivateImage,
  PreparePrivateImageInput,
  PrivateImageAccess,
  PrivateImageMetadata,
  PrivateImageReference,
  PrivateImageReferenceV2,
} from "../messages/images";
import type {
  ChatOrganization,
  ChatOrganizationMutation,
  ChatOrganizationMutationResult,
  PreparedFolderIcon,
} from "../messages/organizationRecords";
import type {
  MessagePins,
  PinConversation,
  RemoveMessagePin,
  SetMessagePin,
} from "../messages/pinRecords";
import type { RetainBuiltinStickerInput } from "../messages/stickers";
import type { ContactPage, PeerRelationship } from "../social/contacts/contacts";
import type {
  GroupHistorySettings,
  GroupHistoryWindow,
  GroupVisibility,
  PublicGroupPage,
  PublicGroupPageRequest,
  SetGroupVisibility,
} from "../social/groupHistoryRecords";
import type {
  AccountAvatar,
  AccountDevicePage,
  AccountPreferenceChange,
  AccountPreferences,
  AccountProfile,
  AvatarInput,
  ChangePasswordInput,
  ChangePasswordResult,
  DeviceListReader,
  ProfileInput,
  RevokeDeviceResult,
} from "./accountRecords";
import type { ClientMetricsReporter } from "./ClientMetrics";
import type { ApiFetch, DeviceFile, ProgressListener, UploadTransport } from "./http";
import type { PresenceResult, WebPushSubscription } from "./presenceRecords";
import type {
  PushDeviceIdentity,
  PushDeviceMutationResult,
  PushDeviceRegistration,
  PushDeviceRevocation,
  PushDeviceState,
} from "./pushRecords";
import type {
  CreateSafetyReport,
  DeletionProof,
  DeletionStatus,
  PublicRequestDeletion,
  PublicSafetyPolicy,
  RequestDeletion,
  SafetyConsent,
  SafetyPolicyReader,
  SafetyReport,
  SafetyReportPage,
} from "./safetyRecords";

/**
 * All calls to one home server. Members are plain functions: any of them may be taken from the object and
 * called alone. All but the captures and `clearSession` give promises that reject with a `CoreError`; input
 * that breaks its record rejects with the validator's failure before anything is sent.
 * What a person changes takes no signal: whoever leaves the page at once has asked for it all the same.
 */
export interface ApiClient
  extends SignInOperations,
    CaptureOperations,
    AccountOperations,
    PushDeviceOperations,
    SocialOperations,
    MediaOperations {
  readonly safety: SafetyOperations;
  readonly serverOrigin: string;
  /** Whether sign-in takes a display name; known after `discover`. */
  readonly supportsNicknameLogin: boolean;
}

export interface SignInOperations {
  /** Reads and confirms the server's instance. A live sign-in stays. */
  discover(signal?: AbortSignal): Promise<InstanceDescriptor>;
  register(
    input: RegisterInput | GeneratedRegisterInput,
    signal?: AbortSignal,
  ): Promise<AuthSession>;
  login(input: LoginInput, signal?: AbortSignal): Promise<AuthSession>;
  restoreSession(ticket: unknown, signal?: AbortSignal): Promise<RestoredSession>;
  captureSessionResumeTicket(): SessionResumeTicket;
  refreshImToken(signal?: AbortSignal): Promise<ImCredentials>;
  /** Forgets the sign-in on this device. The server hears nothing. */
  clearSession(): void;
  /** For a page that ends and may be loaded again: the server ends the sign-in when nobody uses it soon. */
  leaveSession(ticket: SessionResumeTicket): void;
}

export interface RestoredSession {
  readonly instance: InstanceDescriptor;
  readonly auth: AuthSession;
}

/** Objects that stay bound to one sign-in and may outlive it. */
export interface CaptureOperations {
  captureSessionRevocation(scope: AccountScope): SessionRevocationCapture;
  captureNotificationRelaySession(): NotificationRelaySessionPort;
  capturePushDeviceSession(): PushDeviceSessionPort;
  /** Nothing when the server collects no timings or the scope is not the signed-in account's. */
  captureClientMetricsReporter(scopeKey: string): ClientMetricsReporter | undefined;
}

export interface SessionRevocationCapture {
  readonly scope: AccountScope;
  /** Ends the captured sign-in on the server, also after this client has forgotten it. */
  revoke(signal?: AbortSignal): Promise<SessionRevocationProof>;
}

export interface SessionRevocationProof {
  readonly kind: "business-session-revoked";
}

export const RELAY_OPERATIONS = [
  "grant",
  "confirm",
  "revoke",
  "resolve",
  "recover",
  "resolve-presented",
  "status",
] as const;
export type RelayOperation = (typeof RELAY_OPERATIONS)[number];

/** Told when a request has been sent. The promise resolves when it has physically ended, whatever became of it. */
export type StartedHook = (ended: Promise<void>) => void;

export interface NotificationRelaySessionPort {
  isExpired(): boolean;
  post(
    operation: RelayOperation,
    body: unknown,
    signal?: AbortSignal,
    started?: StartedHook,
  ): Promise<unknown>;
}

export interface PushDeviceOperations {
  getPushDevice(input: PushDeviceIdentity, signal?: AbortSignal): Promise<PushDeviceState>;
  registerPushDevice(
    input: PushDeviceRegistration,
    signal?: AbortSignal,
  ): Promise<PushDeviceMutationResult>;
  revokePushDevice(
    input: PushDeviceRevocation,
    signal?: AbortSignal,
  ): Promise<PushDeviceMutationResult>;
}

export interface PushDeviceSessionPort extends PushDeviceOperations {}

export interface AccountOperations extends DeviceListReader {
  getAccountProfile(signal?: AbortSignal): Promise<AccountProfile>;
  updateProfile(input: ProfileInput): Promise<User>;
  getAccountPreferences(signal?: AbortSignal): Promise<AccountPreferences>;
  changeAccountPreference(change: AccountPreferenceChange): Promise<AccountPreferences>;
  updateAccountPreferences(preferences: AccountPreferences): Promise<AccountPreferences>;
  /** The signal is for the next photo, or for its removal: one that is still on its way would come after that. */
  updateAvatar(input: AvatarInput, signal?: AbortSignal): Promise<User>;
  removeAvatar(signal?: AbortSignal): Promise<User>;
  getAvatar(userId: string, signal?: AbortSignal): Promise<AccountAvatar>;
  listDevices(input: PageInput, signal?: AbortSignal): Promise<AccountDevicePage>;
  revokeDevice(sessionId: string): Promise<RevokeDeviceResult>;
  changePassword(
    input: ChangePasswordInput,
    signal?: undefined,
    requestId?: string,
  ): Promise<ChangePasswordResult>;
  me(signal?: AbortSignal): Promise<User>;
  logout(signal?: AbortSignal): Promise<void>;
  getBrowserPushKey(signal?: AbortSignal): Promise<{ publicKey: string }>;
  subscribeBrowserPush(
    subscription: WebPushSubscription,
    signal?: AbortSignal,
  ): Promise<{ registered: true }>;
}

export interface PageInput {
  readonly limit: number;
  readonly cursor?: string | undefined;
}

export interface SafetyOperations extends SafetyPolicyReader {
  policy(signal?: AbortSignal): Promise<PublicSafetyPolicy>;
  consent(signal?: AbortSignal): Promise<SafetyConsent>;
  accept(revision: number): Promise<SafetyConsent>;
  report(report: CreateSafetyReport): Promise<SafetyReport>;
  reports(cursor?: string, signal?: AbortSignal): Promise<SafetyReportPage>;
  requestDeletion(request: RequestDeletion): Promise<DeletionStatus>;
  publicDeletion(request: PublicRequestDeletion): Promise<DeletionStatus>;
  deletionStatus(proof: DeletionProof, signal?: AbortSignal): Promise<DeletionStatus>;
}

export interface SocialOperations {
  findUser(username: string, signal?: AbortSignal): Promise<User>;
  listBlockedUsers(input: PageInput, signal?: AbortSignal): Promise<ContactPage>;
  getPeerRelationship(userId: string, signal?: AbortSignal): Promise<PeerRelationship>;
  listMutualGroups(input: MutualGroupsRequest, signal?: AbortSignal): Promise<MutualGroupsPage>;
  /** Nothing when the server keeps no history windows. */
  getGroupHistoryWindow(
    groupId: string,
    signal?: AbortSignal,
  ): Promise<GroupHistoryWindow | undefined>;
  getGroupHistoryPolicy(groupId: string, signal?: AbortSignal): Promise<GroupHistorySettings>;
  setGroupHistoryPolicy(settings: GroupHistorySettings): Promise<GroupHistorySettings>;
  getGroupVisibility(groupId: string, signal?: AbortSignal): Promise<GroupVisibility>;
  setGroupVisibility(input: SetGroupVisibility): Promise<GroupVisibility>;
  listPublicGroups(input: PublicGroupPageRequest, signal?: AbortSignal): Promise<PublicGroupPage>;
  listMessagePins(conversation: PinConversation, signal?: AbortSignal): Promise<MessagePins>;
  setMessagePin(input: SetMessagePin): Promise<void>;
  removeMessagePin(input: RemoveMessagePin): Promise<void>;
  getPresence(userIds: readonly string[], signal?: AbortSignal): Promise<PresenceResult>;
  getChatOrganization(signal?: AbortSignal): Promise<ChatOrganization>;
  updateChatOrganization(
    mutation: ChatOrganizationMutation,
    signal?: AbortSignal,
  ): Promise<ChatOrganizationMutationResult>;
  prepareFolderIcon(image: AvatarInput): Promise<PreparedFolderIcon>;
}

export interface MediaOperations {
  preparePrivateImage(
    input: PreparePrivateImageInput,
    signal?: AbortSignal,
  ): Promise<PreparedPrivateImage>;
  uploadPrivateImage(
    mediaId: string,
    content: Uint8Array | DeviceFile,
    options?: UploadOptions,
  ): Promise<PrivateImageReference>;
  getPrivateImage(mediaId: string, signal?: AbortSignal): Promise<PrivateImageMetadata>;
  retainPrivateImage(mediaId: string, signal?: AbortSignal): Promise<void>;
  cancelPrivateImage(mediaId: string, signal?: AbortSignal): Promise<void>;
  getPrivateImageAccess(
    mediaId: string,
    variant: "full" | "thumbnail",
    signal?: AbortSignal,
  ): Promise<PrivateImageAccess>;
  getGroupAvatar(groupId: string, signal?: AbortSignal): Promise<PrivateImageReferenceV2>;
  preparePrivateAttachment(
    input: PreparePrivateAttachmentInput,
    signal?: AbortSignal,
  ): Promise<PreparedPrivateAttachment>;
  uploadPrivateAttachment(
    mediaId: string,
    content: Uint8Array | DeviceFile,
    options?: UploadOptions,
  ): Promise<PrivateAttachmentReference>;
  getPrivateAttachment(mediaId: string, signal?: AbortSignal): Promise<PrivateAttachmentMetadata>;
  retainPrivateAttachment(mediaId: string, signal?: AbortSignal): Promise<void>;
  cancelPrivateAttachment(mediaId: string, signal?: AbortSignal): Promise<void>;
  getPrivateAttachmentAccess(
    mediaId: string,
    variant: "original" | "preview",
    signal?: AbortSignal,
  ): Promise<PrivateAttachmentAccess>;
  /** Nothing when the server has no built-in stickers: the sticker then goes the way of any attachment. */
  retainBuiltinSticker(
    input: RetainBuiltinStickerInput,
    signal?: AbortSignal,
  ): Promise<PrivateAttachmentReference | undefined>;
  getPrivateVoicePlayback(
    reference: MediaLocation,
    signal?: AbortSignal,
  ): Promise<PrivateVoicePlayback>;
  /** Hands over the stream chunk by chunk and gives the number of bytes delivered. */
  readPrivateVideoPlayback(
    reference: MediaLocation,
    receive: (chunk: Uint8Array) => void,
    signal?: AbortSignal,
  ): Promise<number>;
}

export interface MediaLocation {
  readonly instanceId: string;
  readonly mediaId: string;
}

export interface UploadOptions {
  readonly signal?: AbortSignal | undefined;
  readonly onProgress?: ProgressListener | undefined;
}

export interface ApiClientOptions extends EndpointOptions {
  readonly serverOrigin: string;
  readonly platform?: ClientPlatform | undefined;
  readonly fetch?: ApiFetch | undefined;
  readonly uploadTransport?: UploadTransport | undefined;
  readonly timeoutMs?: number | undefined;
  readonly chatOrganizationTimeoutMs?: number | undefined;
  readonly now?: (() => number) | undefined;
  /** Called after the server or the clock has ended a sign-in for which a revocation capture exists. */
  readonly onAccountSessionExpired?: ((capture: SessionRevocationCapture) => void) | undefined;
}
