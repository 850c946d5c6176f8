export * from "./GroupMentionSearch";
export { readServerGroupMemberSearch, type ServerMemberSearch } from "./serverMemberSearch";
