import { z } from "zod";
import { CoreError, toCoreError } from "../kernel/CoreError";
import { userId } from "../kernel/fields";
import { MAX_TEXT_LENGTH } from "../kernel/limits";
import {
  type GroupMention,
  type GroupMentions,
  GroupMentionsSchema,
  MENTION_ALL_USER_ID,
  mentionDisplayName,
} from "./mentionRecords";

const MENTION_ALL_NICKNAME = "所有人";

/** The part of a received text with mentions that this client reads; it ignores the rest. */
export const OpenImAtTextSchema = z.object({
  text: z.string().min(1).max(MAX_TEXT_LENGTH),
  atUserList: z.array(userId).min(1).max(10),
  atUsersInfo: z
    .array(z.object({ atUserID: userId, groupNickname: mentionDisplayName }))
    .max(10)
    .nullish(),
  quoteMessage: z.unknown(),
});

export interface OpenImMentionParams {
  readonly atUserIDList: string[];
  readonly atUsersInfo: { atUserID: string; groupNickname: string }[];
}

export function openImMentionParams(mentions: readonly GroupMention[]): OpenImMentionParams {
  const atUsersInfo = GroupMentionsSchema.parse(mentions).map((mention) =>
    mention.kind === "all"
      ? { atUserID: MENTION_ALL_USER_ID, groupNickname: MENTION_ALL_NICKNAME }
      : { atUserID: mention.userId, groupNickname: mention.displayName },
  );
  return { atUserIDList: atUsersInfo.map(({ atUserID }) => atUserID), atUsersInfo };
}

export interface AtText {
  readonly text: string;
  readonly mentions: GroupMentions;
  readonly quoteMessage?: unknown;
}

/** A received text with its mentions; undefined when the two do not fit together. */
export function parseOpenImAtText(element: unknown): AtText | undefined {
  const parsed = OpenImAtTextSchema.safeParse(element);
  if (!parsed.success) return undefined;
  const { text, atUserList, atUsersInfo, quoteMessage } = parsed.data;
  const nicknames = new Map(
    atUsersInfo?.map(({ atUserID, groupNickname }) => [atUserID, groupNickname]),
  );
  if (nicknames.size !== (atUsersInfo?.length ?? 0)) return undefined;
  if (![...nicknames.keys()].every((id) => atUserList.includes(id))) return undefined;
  // The record refuses a repeated member, and an id that cannot stand in for a missing name.
  const mentions = GroupMentionsSchema.safeParse(
    atUserList.map((id) =>
      id === MENTION_ALL_USER_ID
        ? { kind: "all" }
        : { kind: "user", userId: id, displayName: nicknames.get(id) ?? id },
    ),
  );
  if (!mentions.success) return undefined;
  const quoted = quoteMessage !== undefined && quoteMessage !== null;
  return { text, mentions: mentions.data, ...(quoted && { quoteMessage }) };
}

/** The failure of sending a group text; only the service's limit on mentions of everyone has a text of its own. */
export function groupMentionSendError(
  failure: unknown,
  mentions?: readonly GroupMention[],
): CoreError {
  const mentionsAll = mentions?.some(({ kind }) => kind === "all");
  if (!(failure instanceof CoreError) && mentionsAll && isCooldownRefusal(failure)) {
    return new CoreError("IM_FAILURE", "提及所有人过于频繁，请稍后再试。");
  }
  return toCoreError(failure);
}

function isCooldownRefusal(failure: unknown): boolean {
  if (typeof failure !== "object" || failure === null) return false;
  const refusal = failure as Readonly<Record<string, unknown>>;
  const [code, message] =
    "errCode" in refusal || "errMsg" in refusal
      ? [refusal["errCode"], refusal["errMsg"]]
      : [refusal["code"], refusal["message"]];
  return (
    (code === 1003 || code === "1003") &&
    typeof message === "string" &&
    message.includes("mention-all cooldown is active")
  );
}
