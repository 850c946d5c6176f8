export {
  type GroupMention,
  GroupMentionSchema,
  type GroupMentions,
  GroupMentionsSchema,
  mentionKey,
  sameGroupMentions,
} from "./mentionRecords";
export * from "./mentionSpans";
export * from "./mentionText";
