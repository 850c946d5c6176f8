import { expect, it } from "vitest";
import type { ConversationAsset } from "../../../core/messages/history/assetEntries";
import { assetRows } from "./assetRowList";

const media = (id: number) =>
  ({ kind: "media", message: { clientMsgId: `m${id}` } }) as ConversationAsset;

it("three pictures stand in a row, and each link has one of its own", () => {
  const link = {
    kind: "link",
    message: { clientMsgId: "t" },
    urls: ["https://a.org/", "https://b.org/"],
  } as unknown as ConversationAsset;
  const hidden = { kind: "text-without-links", message: { clientMsgId: "n" } } as ConversationAsset;
  const rows = assetRows([...[1, 2, 3, 4, 5, 6, 7].map(media), hidden, link]);
  expect(rows.map(({ key }) => key)).toEqual([
    "media:m1:m2:m3",
    "media:m4:m5:m6",
    "media:m7",
    "t:0:https://a.org/",
    "t:1:https://b.org/",
  ]);
});
