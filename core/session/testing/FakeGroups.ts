import { type CreateGroupInput, groupIdForCreation } from "../../social/createGroupInput";
import type {
  GroupApplication,
  GroupApplicationLookup,
  GroupApplicationPage,
  RequestJoinGroupInput,
} from "../../social/groupApplicationRecords";
import type {
  GroupMember,
  GroupMemberLookupRequest,
  GroupMemberPage,
  GroupMemberPresence,
  GroupMembersRequest,
} from "../../social/groupMembers";
import type {
  SetGroupMemberMuteInput,
  SetGroupMuteInput,
  UpdateGroupInfoInput,
} from "../../social/groupOperationInputs";
import type {
  GroupDetails,
  GroupPage,
  GroupPageRequest,
  GroupSummary,
} from "../../social/groupRecords";

interface StoredGroup {
  summary: GroupSummary;
  joinRule: GroupDetails["joinRule"];
  members: Map<string, GroupMember>;
}

/** The groups of a messaging service in memory. */
export class FakeGroups {
  ownUserId = "";
  readonly groups = new Map<string, StoredGroup>();
  readonly joinRequests: GroupApplication[] = [];
  /** The names of the changes that reached the service, in order. */
  readonly changes: string[] = [];

  /** A group with its owner first; others are plain members. */
  addGroup(id: string, memberIds: readonly string[], fields: Partial<GroupSummary> = {}): void {
    const [ownerUserId] = memberIds;
    const members = new Map<string, GroupMember>();
    for (const userId of memberIds) {
      const role = userId === ownerUserId ? "owner" : "member";
      members.set(userId, { groupId: id, userId, displayName: userId, role, joinedAtMs: 1000 });
    }
    const summary: GroupSummary = {
      id,
      name: id,
      announcement: "",
      ownerUserId,
      memberCount: members.size,
      createdAtMs: 1000,
      status: "active",
      ...fields,
    };
    this.groups.set(id, { summary, joinRule: "direct", members });
  }

  group(id: string): StoredGroup {
    const group = this.groups.get(id);
    if (!group) throw new Error(`no group ${id}`);
    return group;
  }

  async listJoinedGroups({ limit }: GroupPageRequest): Promise<GroupPage> {
    const joined = [...this.groups.values()].filter(({ members }) => members.has(this.ownUserId));
    return { items: joined.map(({ summary }) => summary).slice(0, limit) };
  }

  async listGroupApplications(): Promise<GroupApplicationPage> {
    return { items: [...this.joinRequests] };
  }

  async getGroupApplication(request: GroupApplicationLookup): Promise<GroupApplication | null> {
    const isAsked = ({ groupId, applicant }: GroupApplication) =>
      groupId === request.groupId && applicant.userId === request.applicantUserId;
    return this.joinRequests.find(isAsked) ?? null;
  }

  async getGroupDetails(groupId: string): Promise<GroupDetails> {
    const { summary, joinRule, members } = this.group(groupId);
    const selfMember = members.get(this.ownUserId) ?? null;
    if (summary.status === "dismissed" || !selfMember) {
      return { ...summary, joinRule, membership: "not-joined", selfMember: null };
    }
    return { ...summary, joinRule, membership: "joined", selfMember };
  }

  async listGroupMembers({ groupId, limit }: GroupMembersRequest): Promise<GroupMemberPage> {
    return { items: [...this.group(groupId).members.values()].slice(0, limit) };
  }

  async lookupGroupMembers(request: GroupMemberLookupRequest): Promise<GroupMemberPresence[]> {
    const { members } = this.group(request.groupId);
    return request.userIds.map((userId) => {
      const member = members.get(userId);
      return member ? { userId, state: "member", member } : { userId, state: "not-member" };
    });
  }

  async createGroup(input: CreateGroupInput): Promise<GroupSummary> {
    this.changes.push("create");
    const id = groupIdForCreation(input.clientRequestId, input.numberFormat);
    if (!this.groups.has(id)) {
      this.addGroup(id, [this.ownUserId, ...input.memberUserIds], { name: input.name });
    }
    return this.group(id).summary;
  }

  async findCreatedGroup(input: CreateGroupInput): Promise<GroupSummary | null> {
    const id = groupIdForCreation(input.clientRequestId, input.numberFormat);
    return this.groups.get(id)?.summary ?? null;
  }

  async quitGroup(groupId: string): Promise<void> {
    this.changes.push("quit");
    this.group(groupId).members.delete(this.ownUserId);
  }

  async dismissGroup(groupId: string): Promise<void> {
    this.changes.push("dismiss");
    this.#change(groupId, { status: "dismissed" });
  }

  async updateGroupInfo({ groupId, name }: UpdateGroupInfoInput): Promise<void> {
    this.changes.push("update-info");
    if (name !== undefined) this.#change(groupId, { name });
  }

  async setGroupMute({ groupId, muted }: SetGroupMuteInput): Promise<void> {
    this.changes.push("group-mute");
    this.#change(groupId, { status: muted ? "muted" : "active" });
  }

  async setGroupMemberMute({
    groupId,
    userId,
    mutedSeconds,
  }: SetGroupMemberMuteInput): Promise<void> {
    this.changes.push("member-mute");
    const { members } = this.group(groupId);
    const member = members.get(userId);
    if (!member || mutedSeconds === "permanent") throw new Error("cannot mute");
    members.set(userId, { ...member, muteUntilMs: Date.now() + mutedSeconds * 1000 });
  }

  async requestJoinGroup({ groupId }: RequestJoinGroupInput): Promise<void> {
    this.changes.push("join");
    const member = { groupId, userId: this.ownUserId, displayName: this.ownUserId };
    const { members } = this.group(groupId);
    members.set(this.ownUserId, { ...member, role: "member", joinedAtMs: 2000 });
  }

  async respondGroupApplication(): Promise<void> {}
  async inviteGroupMembers(): Promise<void> {}
  async removeGroupMember(): Promise<void> {}
  async setGroupMemberRole(): Promise<void> {}
  async setGroupMemberNickname(): Promise<void> {}
  async transferGroupOwner(): Promise<void> {}

  #change(id: string, fields: Partial<GroupSummary>): void {
    const group = this.group(id);
    group.summary = { ...group.summary, ...fields };
  }
}
