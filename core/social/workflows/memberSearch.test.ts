import { describe, expect, it } from "vitest";
import { CoreError } from "../../kernel/CoreError";
import type { ImLoginRequest } from "../../session/state/ImClient";
import { groupMember } from "../groupFixtures";
import type { GroupMemberPage, GroupMembersRequest } from "../groupMembers";
import { GroupMentionSearch } from "./GroupMentionSearch";
import { readServerGroupMemberSearch } from "./serverMemberSearch";

describe("a search on the server", () => {
  const login = (groupMemberSearchProtocol?: 1) =>
    ({
      endpoints: { apiUrl: "https://chat.example/im", wsUrl: "wss://chat.example/im" },
      im: { token: "t", userId: "me" },
      capabilities: { groupMemberSearchProtocol },
      signal: new AbortController().signal,
    }) as ImLoginRequest;

  async function search(data: unknown, fields: object = {}) {
    let asked: unknown;
    const members = await readServerGroupMemberSearch({
      request: login(1),
      groupId: "g",
      query: " an ",
      offset: 40,
      limit: 20,
      transport: async (_url, { body }) => {
        asked = JSON.parse(body);
        const text = JSON.stringify({ errCode: 0, errMsg: "", data });
        return { status: 200, text: async () => text };
      },
      assertCurrent: () => undefined,
      operationId: "1",
      ...fields,
    });
    return { asked, count: members.length };
  }

  it("asks for one page, and gets all of it", async () => {
    const five = Array.from({ length: 5 }, () => ({}));
    expect(await search({ total: 45, members: five })).toEqual({
      asked: {
        groupID: "g",
        keyword: "an",
        anyCase: true,
        pagination: { pageNumber: 3, showNumber: 20 },
      },
      count: 5,
    });
    expect((await search({ total: 40, members: null })).count).toBe(0);
    for (const members of [five.slice(1), [...five, {}]]) {
      await expect(search({ total: 45, members })).rejects.toMatchObject({
        code: "GROUP_MEMBER_PAGE_CHANGED",
      });
    }
  });

  it.each([{ query: " " }, { offset: 30 }, { request: login() }])(
    "is not made with %j",
    async (fields) => {
      await expect(search({ total: 0, members: [] }, fields)).rejects.toThrow(
        "当前服务器尚未启用完整群成员搜索。",
      );
    },
  );
});

describe("the members offered for a mention", () => {
  const page = (from: number, count: number, nextCursor?: string): GroupMemberPage => ({
    items: Array.from({ length: count }, (_, index) => groupMember({ userId: `u${from + index}` })),
    ...(nextCursor !== undefined && { nextCursor }),
  });

  function create(answer: (request: GroupMembersRequest) => Promise<GroupMemberPage>) {
    const asked: GroupMembersRequest[] = [];
    const search = new GroupMentionSearch((request) => {
      asked.push(request);
      return answer(request);
    });
    return { search, asked };
  }

  it("grow page by page, up to 100", async () => {
    const { search, asked } = create(async ({ cursor = "0" }) =>
      page(Number(cursor), 20, String(Number(cursor) + 19)),
    );
    await search.search("key", "g", " ");
    expect(asked).toEqual([{ groupId: "g", limit: 20 }]);
    for (let more = 0; more < 6; more += 1) await search.more();
    const { items, key, loading } = search.getSnapshot();
    expect([items.length, new Set(items.map(({ userId }) => userId)).size]).toEqual([100, 100]);
    expect([key, loading, items.at(-1)?.userId]).toEqual(["key", false, "u133"]);
  });

  it("are read again from where it failed, or from the start when the list changed", async () => {
    const failures: Error[] = [];
    const { search, asked } = create(async () => {
      const failure = failures.pop();
      if (failure) throw failure;
      return page(0, 20, "next");
    });
    await search.search("key", "g", " an");
    const lost = new Error("lost");
    failures.push(lost);
    await search.more();
    expect(search.getSnapshot()).toMatchObject({ error: lost, nextCursor: "next" });
    failures.push(new CoreError("GROUP_MEMBER_PAGE_CHANGED", "changed"));
    await search.retry();
    expect(search.getSnapshot()).toMatchObject({
      items: [],
      error: { message: "群成员搜索目录已变化，请重新加载。" },
    });
    await search.retry();
    expect(asked.map(({ cursor, query }) => [query, cursor])).toEqual([
      [" an", undefined],
      [" an", "next"],
      [" an", "next"],
      [" an", undefined],
    ]);
    expect(search.getSnapshot().error).toBeUndefined();
  });

  it("are those of the latest search", async () => {
    const answers: ((page: GroupMemberPage) => void)[] = [];
    const { search } = create(() => new Promise((resolve) => answers.push(resolve)));
    const old = search.search("old", "g", "a");
    const latest = search.search("new", "g", "b");
    answers[1]?.(page(5, 1));
    answers[0]?.(page(0, 1));
    await Promise.all([old, latest]);
    expect(search.getSnapshot()).toMatchObject({ key: "new", items: [{ userId: "u5" }] });
    search.clear();
    expect(search.getSnapshot()).toEqual({ items: [], loading: false });
  });
});
