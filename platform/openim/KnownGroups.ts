import type { OpenImEvent } from "../../core/openim/library/events";
import type { OpenImLibrary } from "../../core/openim/library/library";
import type { OpenImGroup, OpenImGroupMember } from "../../core/openim/library/records";
import type { OpenImRemoteCallName } from "../../core/openim/library/wire";

const MAX_GROUPS = 100;
const MAX_MEMBERS = 1000;

type ServiceCall = (
  name: OpenImRemoteCallName,
  argument: unknown,
  operationID?: string,
) => Promise<unknown>;

/** Readings instead of records: those who ask at the same time share one call. */
interface KnownGroup {
  info: Promise<OpenImGroup[] | null>;
  isJoined: Promise<boolean>;
  /** By user id; undefined for whoever is not in the group. */
  members: Map<string, Promise<OpenImGroupMember | undefined>>;
}

/**
 * The groups of the account, with the members that were asked for. What has been read once is answered from here for
 * as long as the service tells of every change: never while the connection is away or a sync runs.
 */
export class KnownGroups {
  readonly #call: ServiceCall;
  readonly #now: () => number;
  readonly #groups = new Map<string, KnownGroup>();
  readonly #heardAt = new WeakMap<OpenImGroupMember, number>();
  #ownUserID = "";
  #hearsAll = false;

  constructor(call: ServiceCall, now: () => number) {
    this.#call = call;
    this.#now = now;
  }

  /** Begins anew, for an account that signs in. */
  reset(ownUserID: string): void {
    this.#groups.clear();
    this.#ownUserID = ownUserID;
    this.#hearsAll = false;
  }

  /** Takes in what one change has brought, before anybody else hears of it. */
  receive(events: readonly OpenImEvent[]): void {
    for (const event of events) this.#take(event);
  }

  readonly calls: Pick<
    OpenImLibrary,
    "getSpecifiedGroupsInfo" | "isJoinGroup" | "getUsersInGroup" | "getSpecifiedGroupMembersInfo"
  > = {
    getSpecifiedGroupsInfo: async (groupIDs, operationID) => {
      const [groupID] = groupIDs;
      if (this.#hearsAll && groupID !== undefined && groupIDs.length === 1) {
        return this.#group(groupID).info;
      }
      const groups = await this.#call("getSpecifiedGroupsInfo", groupIDs, operationID);
      return groups as OpenImGroup[] | null;
    },
    isJoinGroup: async (groupID, operationID) => {
      if (this.#hearsAll) return this.#group(groupID).isJoined;
      return (await this.#call("isJoinGroup", groupID, operationID)) as boolean;
    },
    getUsersInGroup: async (request, operationID) => {
      if (this.#hearsAll) return (await this.#members(request)).map(({ userID }) => userID);
      return (await this.#call("getUsersInGroup", request, operationID)) as string[] | null;
    },
    getSpecifiedGroupMembersInfo: async (request, operationID) => {
      if (this.#hearsAll) return this.#members(request);
      const members = await this.#call("getSpecifiedGroupMembersInfo", request, operationID);
      return members as OpenImGroupMember[] | null;
    },
  };

  /** An event without a payload is for others to complain of. */
  #take({ name, payload }: OpenImEvent): void {
    switch (name) {
      case "OnConnecting":
      case "OnConnectFailed":
        this.#hearsAll = false;
        return;
      case "OnSyncServerFinish":
        this.#hearsAll = true;
        return;
      case "OnGroupInfoChanged": {
        const group = this.#groups.get(payload?.groupID);
        // A sync tells of changed members in this way too.
        if (group && this.#hearsAll) group.info = Promise.resolve([payload]);
        else this.#groups.delete(payload?.groupID);
        return;
      }
      case "OnGroupMemberInfoChanged": {
        const members = this.#groups.get(payload?.groupID)?.members;
        if (members?.has(payload.userID)) {
          members.set(payload.userID, Promise.resolve(this.#heard(payload)));
        }
        return;
      }
      // Each changes how many members the group has, of which nothing else tells.
      case "OnGroupMemberAdded":
      case "OnGroupMemberDeleted":
      case "OnJoinedGroupAdded":
      case "OnJoinedGroupDeleted":
      case "OnGroupDismissed":
        this.#groups.delete(payload?.groupID);
    }
  }

  /** The first reading asks for all that the next ones need. */
  #group(groupID: string): KnownGroup {
    const known = this.#groups.get(groupID);
    if (known) return known;
    const group: KnownGroup = {
      info: this.#call("getSpecifiedGroupsInfo", [groupID]) as KnownGroup["info"],
      isJoined: this.#call("isJoinGroup", groupID) as KnownGroup["isJoined"],
      members: new Map(),
    };
    const [oldest] = this.#groups.keys();
    if (oldest !== undefined && this.#groups.size >= MAX_GROUPS) this.#groups.delete(oldest);
    this.#groups.set(groupID, group);
    const own = this.#readMembers(groupID, group, [this.#ownUserID]);
    // The service tells nothing of the groups of others.
    const forget = () => this.#forget(groupID, group);
    Promise.all([group.isJoined, group.info, own]).then(
      ([isJoined]) => isJoined || forget(),
      forget,
    );
    return group;
  }

  async #members(request: { groupID: string; userIDList: string[] }): Promise<OpenImGroupMember[]> {
    const userIDs = [...new Set(request.userIDList)];
    const group = this.#group(request.groupID);
    if (group.members.size + userIDs.length > MAX_MEMBERS) group.members.clear();
    const unknown = userIDs.filter((userID) => !group.members.has(userID));
    if (unknown.length > 0) {
      this.#readMembers(request.groupID, group, unknown).catch(() =>
        this.#forget(request.groupID, group),
      );
    }
    const members = await Promise.all(userIDs.map((userID) => group.members.get(userID)));
    return members.flatMap((member) => (member ? this.#asOfNow(member) : []));
  }

  #readMembers(groupID: string, { members }: KnownGroup, userIDList: string[]): Promise<unknown> {
    const reading = this.#call("getSpecifiedGroupMembersInfo", { groupID, userIDList }) as Promise<
      OpenImGroupMember[] | null
    >;
    for (const userID of userIDList) {
      const member = reading.then((found) => {
        const entry = found?.find((each) => each.userID === userID);
        return entry && this.#heard(entry);
      });
      // Whoever asks for the member hears of a failure; maybe nobody does.
      member.catch(() => undefined);
      members.set(userID, member);
    }
    return reading;
  }

  #forget(groupID: string, group: KnownGroup): void {
    if (this.#groups.get(groupID) === group) this.#groups.delete(groupID);
  }

  #heard(member: OpenImGroupMember): OpenImGroupMember {
    this.#heardAt.set(member, this.#now());
    return member;
  }

  /** Nothing tells that a mute has run out. One that was over when it was heard of shows only that the clocks differ. */
  #asOfNow(member: OpenImGroupMember): OpenImGroupMember {
    const { muteEndTime } = member;
    const hasRunOut = muteEndTime > (this.#heardAt.get(member) ?? 0) && muteEndTime <= this.#now();
    return hasRunOut ? { ...member, muteEndTime: 0 } : member;
  }
}
