import { describe, expect, it } from "vitest";
import { CreateGroupInputSchema, groupIdForCreation, typedGroupId } from "./createGroupInput";
import { groupDetails, groupMember } from "./groupFixtures";
import {
  groupMemberPageExceedsDirectoryScope,
  groupMemberPagination,
  matchesGroupMemberQuery,
} from "./groupMemberPages";
import { GroupMembersRequestSchema } from "./groupMembers";
import { GroupDetailsSchema } from "./groupRecords";

const instanceId = "11111111-1111-4111-8111-111111111111";
const noOwner = "Active group requires an actual owner";
const foreignAvatar = "Avatar belongs to a different group generation";
const unsound = "Invalid current group membership";

describe("the details of a group", () => {
  const outside = { membership: "not-joined", selfMember: null, ownerUserId: undefined } as const;
  it.each([
    [{}, []],
    [{ ...outside, status: "dismissed" }, []],
    [outside, [noOwner]],
    [{ selfMember: null }, [unsound]],
    [{ membership: "not-joined" }, [unsound]],
    [{ status: "dismissed" }, [unsound]],
    [{ selfMember: groupMember({ role: "admin" }), ownerUserId: "me" }, [unsound]],
    [{ selfMember: groupMember({ role: "owner" }) }, [unsound]],
    [{ selfMember: groupMember({ groupId: "other" }) }, [unsound]],
    [
      { ...outside, avatar: { instanceId, mediaId: instanceId, groupCreatedAtMs: 999 } },
      [foreignAvatar, noOwner],
    ],
  ] as const)("are checked as a whole: %j", (fields, problems) => {
    const result = GroupDetailsSchema.safeParse({ ...groupDetails(), ...fields });
    expect(result.error?.issues.map(({ message }) => message) ?? []).toEqual(problems);
  });
});

describe("a search among members", () => {
  const parse = (query: string, filter?: string) =>
    GroupMembersRequestSchema.safeParse({ groupId: "g", limit: 20, query, filter });

  it("takes nicknames only", () => {
    expect(parse("   ", "administrators").data?.query).toBeUndefined();
    expect(parse(` ${"😀".repeat(128)} `).success).toBe(true);
    for (const query of ["%", "a_b", "a\u0007", "\ud800", "😀".repeat(129)]) {
      expect(parse(query).error?.issues[0]?.message).toMatch("群成员搜索最多128个字符");
    }
    expect(parse("a", "administrators").error?.issues[0]?.message).toBe(
      "昵称搜索仅适用于全部成员目录。",
    );
  });

  it("takes no account of capitals", () => {
    expect(matchesGroupMemberQuery({ displayName: "ANNA" }, "nna")).toBe(true);
    expect(matchesGroupMemberQuery({ displayName: "Ω" }, "ω")).toBe(true);
    expect(matchesGroupMemberQuery({ displayName: "ΟΔΥΣΣΕΑΣ" }, "ΟΔΥΣ")).toBe(true);
    expect(matchesGroupMemberQuery({ displayName: "x" }, undefined)).toBe(true);
  });

  it("shows a hidden list to nobody but managers", () => {
    const request = { groupId: "g", limit: 20, purpose: "member-directory" } as const;
    const exceeds = (role: "member" | "admin", filter?: "administrators") =>
      groupMemberPageExceedsDirectoryScope(
        { ...request, filter },
        groupDetails(role, { hideMemberList: true }),
      );
    expect([exceeds("member"), exceeds("member", "administrators"), exceeds("admin")]).toEqual([
      true,
      false,
      false,
    ]);
  });
});

describe("pages of members", () => {
  const stamp = { groupCreatedAtMs: 1000, selfJoinedAtMs: 2000 };
  const request = { groupId: "g", limit: 20, query: "an" };
  const first = groupMemberPagination(request, "scope", stamp);
  const cursor = first.nextCursor(20);

  it("follow one another as long as they are full", () => {
    expect(first.params).toEqual({ offset: 0, count: 20 });
    expect(first.nextCursor(19)).toBeUndefined();
    expect(() => first.nextCursor(21)).toThrow("群成员分页结果无效。");
    expect(cursor).toBe(
      '{"groupCreatedAtMs":1000,"selfJoinedAtMs":2000,"version":2,"source":"sdk","scopeKey":"scope",' +
        '"groupId":"g","filter":"all","query":"an","limit":20,"offset":20}',
    );
    const second = groupMemberPagination({ ...request, cursor }, "scope", stamp);
    expect(second.params.offset).toBe(20);
  });

  it.each([
    [{ limit: 10 }, stamp, "scope", "sdk"],
    [{ query: "ann" }, stamp, "scope", "sdk"],
    [{ groupId: "h" }, stamp, "scope", "sdk"],
    [{ cursor: cursor?.replace('"offset":20', '"offset":30') }, stamp, "scope", "sdk"],
    [{ cursor: cursor?.replace("{", '{"extra":1,') }, stamp, "scope", "sdk"],
    [{ cursor: "no JSON" }, stamp, "scope", "sdk"],
    [{}, { ...stamp, selfJoinedAtMs: 3000 }, "scope", "sdk"],
    [{}, { ...stamp, groupCreatedAtMs: 3000 }, "scope", "sdk"],
    [{}, stamp, "other", "sdk"],
    [{}, stamp, "scope", "server"],
  ] as const)("begin anew when the list is another one: %#", (change, now, scope, source) => {
    expect(() =>
      groupMemberPagination({ ...request, cursor, ...change }, scope, now, source),
    ).toThrow(expect.objectContaining({ code: "GROUP_MEMBER_PAGE_CHANGED" }));
  });
});

describe("a new group", () => {
  it("gets its id from the creation", () => {
    const id = "6ba7b810-9dad-11d1-80b4-00C04FD430C8";
    expect(groupIdForCreation(id)).toBe(`velmar_${id}`);
    expect(groupIdForCreation(id, "short")).toBe("velmar_DEKV-G44X-NN7X-8C68");
    expect(() => groupIdForCreation("1")).toThrow();
  });

  it.each([
    [" velmar_dekv-g44x-nn7x-8c68\n", "velmar_DEKV-G44X-NN7X-8C68"],
    ["Velmar_DEKV- G44X-NN7X-8C68", "velmar_DEKV-G44X-NN7X-8C68"],
    [" Any Other-id ", "Any Other-id"],
  ])("is found by %j", (typed, id) => {
    expect(typedGroupId(typed)).toBe(id);
  });

  it("begins with 1 to 1000 different members", () => {
    const create = (memberUserIds: string[]) =>
      CreateGroupInputSchema.safeParse({ clientRequestId: instanceId, name: " a ", memberUserIds });
    const ids = Array.from({ length: 1001 }, (_, index) => `u${index}`);
    expect(create(ids).success).toBe(false);
    expect(create(ids.slice(1)).data?.name).toBe("a");
    expect(create(["a", "a"]).error?.issues[0]?.message).toBe("Duplicate initial group member");
  });
});
