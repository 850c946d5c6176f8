import type { AccountPreferences } from "../../core/api/accountRecords";
import type { PushDeviceBinding } from "../../core/api/pushRecords";
import type {
  DeletionStatus,
  PublicSafetyPolicy,
  SafetyReport,
} from "../../core/api/safetyRecords";
import type { ChatOrganization } from "../../core/messages/organizationRecords";
import type { GroupHistoryPolicy } from "../../core/social/groupHistoryRecords";

/** What the server keeps. Rows are never changed in place, but replaced. */

export interface InstanceRow {
  instanceId: string;
  name: string;
  policy?: PublicSafetyPolicy;
}

export interface AccountRow {
  id: string;
  userID: string;
  username: string;
  displayName: string;
  /** scrypt, with its salt. */
  password: string;
  createdAt: number;
  preferences: AccountPreferences;
  avatarVersion?: string;
  acceptedRevision: number;
  lastSeenAt?: number;
  /** The registration that made the account. */
  requestId?: string;
}

export interface SessionRow {
  id: string;
  userID: string;
  platform: "web" | "android" | "ios";
  /** The app says "android" in a browser too, and looks for the same when it restores a sign-in. */
  isBrowser?: boolean;
  /** Its page had gone shortly before the server stopped. */
  isLeft?: boolean;
  createdAt: number;
  expiresAt: number;
}

/** The remembered answer of a change, so that a repeated request changes nothing. */
export interface ReceiptRow {
  at: number;
  answer: unknown;
}

export interface FriendRow {
  remark: string;
  createTime: number;
}

export interface BlockRow {
  createTime: number;
}

/** What an account was last told about another one, for its devices that were away. */
export interface ContactNewsRow {
  name:
    | "OnFriendAdded"
    | "OnFriendDeleted"
    | "OnFriendInfoChanged"
    | "OnBlackAdded"
    | "OnBlackDeleted";
}

/** How often the other side was told of a request that is made again and again. */
export interface RequestTelling {
  since: number;
  times: number;
  /** The store's position when it was told last. */
  position: number;
}

export interface FriendApplicationRow {
  reqMsg: string;
  createTime: number;
  handleResult: number;
  handleMsg: string;
  handleTime: number;
  telling?: RequestTelling;
}

/** One account's view of one conversation. */
export interface ViewRow {
  isPinned: boolean;
  recvMsgOpt: number;
  /** Everything up to this sequence has been read. */
  readSeq: number;
  /** The lowest sequence that the account has not cleared; 0 when nothing was cleared. */
  minSeq: number;
}

export interface MessageRow {
  clientMsgID: string;
  sendID: string;
  senderNickname: string;
  /** Never before that of the message before it. */
  sendTime: number;
  /** When it came, if the clock has been put back since an earlier message. */
  arrivalTime?: number;
  createTime: number;
  seq: number;
  contentType: number;
  /** The content element that belongs to the type. */
  element: unknown;
  edit?: MessageEdit;
  /** When the peer of a direct chat first read it. */
  readAt?: number;
  /** The store's position when the message came. */
  born?: number;
}

export interface MessageEdit {
  revision: number;
  at: number;
  operationId: string;
  text: string;
}

export interface GroupRow {
  groupID: string;
  groupName: string;
  notification: string;
  ownerUserID: string;
  createTime: number;
  status: number;
  ex: string;
  faceURL: string;
  needVerification: number;
  applyMemberFriend: number;
  lookMemberInfo: number;
  visibility: { isPublic: boolean; revision: number };
  history: { policy: GroupHistoryPolicy; revision: number };
}

export interface MemberRow {
  /** Empty while the member uses the account's name. */
  nickname: string;
  roleLevel: number;
  joinTime: number;
  muteEndTime: number;
  /** The earliest send time that the member may read. */
  sinceMs: number;
  /** The first sequence that the member may read: the clock may have gone back since earlier ones. */
  sinceSeq?: number;
  /** The store's position at joining. */
  joined?: number;
  /** When the member last mentioned everybody. */
  mentionedAllAt?: number;
  /** Set once the member is out: the last sequence that stays readable. */
  leftSeq?: number;
}

export interface GroupApplicationRow {
  requestId: string;
  reqMsg: string;
  reqTime: number;
  /** The applicant's own text, carried inside the envelope. */
  clientEx: string;
  inviterUserID: string;
  handleResult: number;
  handledMsg: string;
  handleUserID: string;
  handledTime: number;
  /** The operation id of the answer. */
  handleOperationId?: string;
  telling?: RequestTelling;
}

export interface PinRow {
  clientMsgId: string;
  serverMsgId: string;
  sequence: number;
  visibility: "personal" | "shared";
  pinnedBy: string;
  pinnedAtMs: number;
}

export interface ReportRow {
  report: SafetyReport;
}

export interface DeletionRow {
  userID: string;
  secretHash: string;
  status: DeletionStatus;
}

export interface MediaRow {
  family: "image" | "attachment";
  ownerUserId: string;
  target: { recipientUserId: string } | { groupId: string; groupCreatedAtMs: number };
  /** The checked request that prepared the upload. */
  input: Record<string, unknown>;
  state: "prepared" | "processing" | "staged" | "retained" | "cancelled" | "failed";
  createdAtMs: number;
  uploadExpiresAtMs: number;
  stagedUntilMs?: number;
  /** What the server found or made: sizes, durations, renditions. */
  facts?: Record<string, unknown>;
}

export interface PushDeviceRow {
  binding: PushDeviceBinding;
}

/** A device that a notification relay may wake for the account. */
export interface RelayBindingRow {
  sessionId: string;
  revision: number;
  state: "pending" | "registered" | "revoked";
  expiresAtMs: number;
  grant: string;
}

/** Every table with the row it holds. Rows are found by two keys; the second may be "". */
export interface Tables {
  instance: InstanceRow;
  account: AccountRow;
  session: SessionRow;
  receipt: ReceiptRow;
  friend: FriendRow;
  block: BlockRow;
  contactNews: ContactNewsRow;
  friendApplication: FriendApplicationRow;
  view: ViewRow;
  group: GroupRow;
  member: MemberRow;
  groupApplication: GroupApplicationRow;
  organization: ChatOrganization;
  pin: PinRow;
  report: ReportRow;
  deletion: DeletionRow;
  media: MediaRow;
  pushDevice: PushDeviceRow;
  relayBinding: RelayBindingRow;
}

export type TableName = keyof Tables;

/** The store's position at which a row was last written. */
export type Stored<Row> = Row & { readonly order: number };
