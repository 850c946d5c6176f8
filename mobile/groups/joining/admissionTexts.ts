import type { LocalizedText } from "../../../core/i18n/localize";
import { bilingual } from "../../../core/i18n/localizedText";
import { isWithinUtf8ByteLimit } from "../../../core/kernel/textBounds";
import type { GroupApplication } from "../../../core/social/groupApplicationRecords";
import type { GroupJoinRule } from "../../../core/social/groupRecords";

export const MAX_MESSAGE_LENGTH = 1024;
const MAX_MESSAGE_BYTES = 4096;

/** Of a request to join, and of its answer. */
export const validMessage = (text: string): boolean =>
  text.length <= MAX_MESSAGE_LENGTH && isWithinUtf8ByteLimit(text, MAX_MESSAGE_BYTES);

export const APPLICATION_LABELS: Readonly<Record<GroupApplication["status"], LocalizedText>> = {
  accepted: bilingual("已接受", "Accepted"),
  rejected: bilingual("已拒绝", "Rejected"),
  pending: bilingual("等待审核", "Pending"),
};

export interface JoinRuleText {
  readonly rule: GroupJoinRule;
  readonly title: LocalizedText;
  readonly detail: LocalizedText;
}

export const JOIN_RULES: readonly JoinRuleText[] = [
  {
    rule: "approval-required",
    title: bilingual("申请入群需审核", "Approve Join Requests"),
    detail: bilingual(
      "主动申请需要群主或管理员审核；群成员邀请可直接加入。",
      "Join requests need approval. Members can invite people directly.",
    ),
  },
  {
    rule: "all-approval-required",
    title: bilingual("申请和成员邀请均需审核", "Approve Requests and Member Invitations"),
    detail: bilingual(
      "主动申请和普通成员邀请需要审核；群主或管理员邀请可直接加入。",
      "Requests and invitations by ordinary members need approval. Owners and administrators can invite directly.",
    ),
  },
  {
    rule: "direct",
    title: bilingual("允许直接加入", "Allow Direct Joining"),
    detail: bilingual(
      "当前服务器的用户凭完整群号即可加入，无需审核。",
      "People on this server can join with the full group ID, without approval.",
    ),
  },
];

/** A request that did not pass through the server's admission can be read only. */
export const isAnswerable = ({ requestId, messageTruncated }: GroupApplication): boolean =>
  requestId !== undefined && !messageTruncated;
