export type * from "./accountScope";
export { createAccountScope, isCanonicalAccountScopeKey } from "./accountScope";
export type * from "./appearance";
export {
  APPEARANCE_THEMES,
  CHAT_WALLPAPER_IDS,
  CHAT_WALLPAPERS,
  COLOR_SCHEME_IDS,
  COLOR_SCHEMES,
  DEFAULT_APPEARANCE,
  DEFAULT_CHAT_WALLPAPER,
  DEFAULT_COLOR_SCHEME,
  DEFAULT_WALLPAPER_DIMMING,
  MESSAGE_SIZES,
  parseAppearance,
  parseChatWallpaper,
  parseColorScheme,
  parseWallpaperDimming,
} from "./appearance";
export type * from "./CoreError";
export {
  CoreError,
  contentPublicationRefusal,
  GroupSendNotAllowedError,
  isContentPublicationRefusal,
  isGroupMemberPageChanged,
  isOpenImDuplicateKey,
  isPassingFailure,
  isRegistrationPreparationFailure,
  isRegistrationResultUnknown,
  notFriendRefusal,
  toCoreError,
} from "./CoreError";
export type * from "./deadline";
export { withDeadline } from "./deadline";
export { isUuid } from "./fields";
export type * from "./instance";
export {
  InstanceDescriptorSchema,
  isLocalNetworkHost,
  parseInstanceDescriptor,
  parseServerAddressInput,
  parseServerOrigin,
  supportsGroupMedia,
} from "./instance";
export {
  type AccountLanguage,
  accountLanguages,
  isRtlLanguage,
  LANGUAGE_NAMES,
  type LanguagePreference,
  resolveAccountLanguage,
} from "./languages";
export type * from "./PageIndex";
export { isPageAppend, mergePagesBy, PageIndex, selectPageRows } from "./PageIndex";
export type * from "./recentServers";
export {
  changedRecentServerIdentity,
  createRecentServer,
  isSameServer,
  parseRecentServers,
  RECENT_SERVER_LIMIT,
  rememberRecentServer,
  updateRememberedUsername,
} from "./recentServers";
export type * from "./SessionScope";
export { SessionScope } from "./SessionScope";
export type * from "./signInRecords";
export {
  ApiErrorSchema,
  AuthSessionSchema,
  ClientPlatformSchema,
  DEFAULT_USERNAME_RULE,
  DisplayNameSchema,
  GeneratedRegisterInputSchema,
  ImCredentialsSchema,
  LoginIdentifierSchema,
  LoginInputSchema,
  PasswordSchema,
  RegisterInputSchema,
  SessionResumeIdentitySchema,
  SessionResumeTicketSchema,
  UsernameRuleSchema,
  UsernameSchema,
  UserSchema,
} from "./signInRecords";
export type * from "./textBounds";
export { boundedUnicodePreview, isWithinUnicodeLength, isWithinUtf8ByteLimit } from "./textBounds";
