import { describe, expect, it } from "vitest";
import { PageIndex } from "../../kernel/PageIndex";
import { conversationAssetsPagination } from "../assetRecords";
import { type ChatMessage, toRevokedMessage } from "../chatMessage";
import { imageMessage, text } from "../messageFixtures";
import { type ConversationAsset, conversationAssetSources } from "./assetEntries";
import { selectConversationAssets } from "./conversationAssets";
import { extractMessageLinks } from "./messageLinks";
import { mergeKnownHistoryRows, mergeSessionHistory } from "./sessionHistory";

it.each([
  ["(see https://a.example/x).", ["https://a.example/x"]],
  ["(see https://a.example/x.)", ["https://a.example/x."]],
  ["https://a.example/b_(c)", ["https://a.example/b_(c)"]],
  ["https://a.example/x])", ["https://a.example/x"]],
  ["https://a.example/x)]", ["https://a.example/x)"]],
  ["看 HTTPS://A.example，", ["https://a.example/"]],
  ["在https://a.example/x，晚上见", ["https://a.example/x"]],
  ["“https://a.example/x”（https://b.example/）", ["https://a.example/x", "https://b.example/"]],
  ["https://me:secret@a.example/", []],
  ["xhttps://a.example/", []],
  ["https://a.example/ https://a.example/", ["https://a.example/"]],
])("finds the links of %s", (message, expected) => {
  expect(extractMessageLinks(message)).toEqual(expected);
});

it("takes no more than 20 links of a text", () => {
  const links = Array.from({ length: 25 }, (_, index) => `http://a.example/${index}`);
  expect(extractMessageLinks(links.join(" "))).toEqual(links.slice(0, 20));
});

describe("conversationAssetsPagination", () => {
  const request = { conversationId: "chat", category: "files" as const, limit: 50 };

  it("gives the history's cursor back for the same request only", () => {
    const cursor = conversationAssetsPagination(request, "account").nextCursor("h2");
    const next = conversationAssetsPagination({ ...request, cursor }, "account");
    expect(next.historyCursor).toBe("h2");
    expect(next.nextCursor(undefined)).toBe(undefined);
    expect(() => next.nextCursor("h2")).toThrow("资料分页未前进，请重新加载。");
    for (const other of [{ limit: 51 }, { category: "links" as const }, { cursor: "{" }]) {
      expect(() =>
        conversationAssetsPagination({ ...request, cursor, ...other }, "account"),
      ).toThrow("资料分页条件已变化，请重新加载。");
    }
  });
});

describe("selectConversationAssets", () => {
  const link = (id: string, sentAtMs: number, fields: Partial<ChatMessage> = {}) =>
    text({ clientMsgId: id, sentAtMs, text: `http://a.example/${id}`, ...(fields as object) });
  const ids = (assets: readonly ConversationAsset[]) =>
    assets.map((asset) => (asset.kind === "group" ? "" : asset.message.clientMsgId));

  it("orders what the chat shares, newest first", () => {
    const messages = [
      link("a", 1, { sequence: 7 }),
      link("b", 1, { sequence: 9 }),
      link("c", 2),
      link("pending", 3, { status: "sending" }),
      imageMessage({ clientMsgId: "picture" }),
    ];
    expect(ids(conversationAssetSources(messages, "links"))).toEqual(["c", "b", "a"]);
    expect(ids(conversationAssetSources(messages, "media"))).toEqual(["picture"]);
  });

  it("follows edits and revocations, and keeps its list through everything else", () => {
    const select = selectConversationAssets("chat", "links");
    const plain = text({ clientMsgId: "plain", sentAtMs: 5 });
    let messages = mergeSessionHistory([], [link("a", 10), plain]);
    expect(ids(select(messages, undefined))).toEqual(["a"]);

    const pages = new PageIndex<ConversationAsset>();
    const keyOf = (asset: ConversationAsset) => ids([asset])[0] as string;
    const source = (rows: ChatMessage[]) => conversationAssetSources(rows, "links");
    let items = pages.merge([], source([link("a", 10), plain]), keyOf);
    const first = select(messages, items);
    expect(ids(first)).toEqual(["a"]);

    messages = mergeSessionHistory(messages, [link("live", 20)]);
    expect(select(messages, items)).toBe(first);
    items = pages.merge(items, source([link("old", 1)]), keyOf);
    expect(ids(select(messages, items))).toEqual(["a", "old"]);

    const edited = { ...plain, text: "now http://b.example/", editRevision: 1 };
    messages = mergeKnownHistoryRows(messages, [edited]) ?? [];
    expect(ids(select(messages, items))).toEqual(["a", "plain", "old"]);
    messages = mergeKnownHistoryRows(messages, [toRevokedMessage(link("a", 10))]) ?? [];
    expect(ids(select(messages, items))).toEqual(["plain", "old"]);
  });
});
