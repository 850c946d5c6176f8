import { describe, expect, it } from "vitest";
import {
  changedRecentServerIdentity,
  createRecentServer,
  parseRecentServers,
  type RecentServer,
  rememberRecentServer,
  updateRememberedUsername,
} from "./recentServers";

const id = (digit: string) => `a${digit.repeat(7)}-0000-4000-8000-000000000000`;
const server = (number: number, rememberedUsername?: string): RecentServer => ({
  serverOrigin: `https://s${number}.example`,
  instanceId: id(String(number)),
  name: `Server ${number}`,
  ...(rememberedUsername && { rememberedUsername }),
});

describe("recent servers", () => {
  it("keeps the five latest, and the name remembered for the very server", () => {
    const list = [1, 2, 3, 4, 5].map((number) => server(number, "ann"));
    expect(rememberRecentServer(list, server(6)).map(({ name }) => name)).toEqual(
      [6, 1, 2, 3, 4].map((number) => `Server ${number}`),
    );
    const again = { ...server(3), instanceId: id("3").toUpperCase() };
    expect(rememberRecentServer(list, again)[0]?.rememberedUsername).toBe("ann");

    const other = { ...server(3), instanceId: id("9") };
    expect(changedRecentServerIdentity(list, other)).toBe(list[2]);
    expect(changedRecentServerIdentity(list, again)).toBeUndefined();
    const [first, ...rest] = rememberRecentServer(list, other);
    expect(first).toEqual(other);
    expect(rest).toEqual([1, 2, 4, 5].map((number) => server(number, "ann")));
  });

  it("remembers a user name as the server writes it, and forgets it", () => {
    const list = updateRememberedUsername([server(1), server(2)], server(2), "Ann_B");
    expect(list).toEqual([server(1), server(2, "ann_b")]);
    expect(updateRememberedUsername(list, server(2), undefined)).toEqual([server(1), server(2)]);
    expect(() => updateRememberedUsername(list, server(2), "a b")).toThrow();
  });

  it.each([
    ["six entries", { schemaVersion: 1, servers: [1, 2, 3, 4, 5, 6].map((n) => server(n)) }],
    ["a later version", { schemaVersion: 2, servers: [] }],
    ["an unknown field", { schemaVersion: 1, servers: [{ ...server(1), token: "x" }] }],
    [
      "an address with its default port",
      { schemaVersion: 1, servers: [{ ...server(1), serverOrigin: "https://s1.example:443" }] },
    ],
    ["a repeated address", { schemaVersion: 1, servers: [server(1), server(1)] }],
  ])("refuses a document with %s", (_, document) => {
    expect(() => parseRecentServers(document, {})).toThrow();
  });

  it("refuses characters that a URL parser would drop", () => {
    expect(() => createRecentServer("https://s1.exa\nmple", server(1), {})).toThrow(
      "最近服务器地址格式不正确。",
    );
  });
});
