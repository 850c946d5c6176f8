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
export type * from "./groupInvitationLink";
export { GroupInvitationSchema, groupInvitationLink } from "./groupInvitationLink";
export type * from "./shareLinks";
export {
  ContactShareSchema,
  contactShareLink,
  messageCardLabel,
  parseContactShare,
  parseGroupInvitation,
  parseMessageCard,
} from "./shareLinks";
